// The smallest pictures: everything below data/tiles/menu and the icons of things that can be gathered.
#pragma once

#include "output/place.h"

namespace scenes {

void write_gear_icons(const output::Place& menu);
void write_menu_icons(const output::Place& menu);
void write_resource_icons(const output::Place& professions);

}  // namespace scenes
