// The large pictures (battle backdrops, clouds, the game's name) and the smallest ones (icons, badges, the cursor).
#pragma once

#include "output/place.h"

namespace scenes {

void write_all(const output::Place& data);

}  // namespace scenes
