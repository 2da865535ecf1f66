// The town of Wendlemoor and the outdoor tilesets, in summer and in winter.
#pragma once

#include "output/place.h"

#include "town/brush.h"

namespace town {

paint::Canvas tileset(Season season);

void write_all(const output::Place& data);

}  // namespace town
