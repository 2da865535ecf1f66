// The open country around the town: three roads, a forest, and the ways between all maps of the world.
#pragma once

#include "output/place.h"

namespace wild {

void write_all(const output::Place& data);

}  // namespace wild
