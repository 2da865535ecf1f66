// What drifts over the maps: clouds with their shadows, and smoke from chimneys and fires.
#pragma once

#include "output/place.h"

namespace scenes {

void write_clouds(const output::Place& folder);
void write_smoke(const output::Place& folder);

}  // namespace scenes
