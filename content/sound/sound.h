// Everything that is heard in the game: the short sounds, the weather and the music.
#pragma once

#include "output/place.h"

namespace sound {

// Writes all files of data/sounds.
void write_all(const output::Place& data);

}  // namespace sound
