// Everything under a roof: the seven rooms of Wendlemoor and the four caves, with the two tilesets they are built of.
#pragma once

#include "output/place.h"

namespace rooms {

void write_all(const output::Place& data);

}  // namespace rooms
