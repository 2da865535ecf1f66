// Paints every person of the world: what players are made of, and the people they meet.
#pragma once

#include "output/place.h"

namespace people {

void write_all(const output::Place& data);

}  // namespace people
