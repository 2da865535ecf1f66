// The pictures of everything that flashes, bursts and glitters: one sheet of frames for each ability, each thing used
// in battle and each sign over somebody's head.
#pragma once

#include "output/place.h"

namespace effects {

// Writes data/effects. Every ability of the skills gets its sheet.
void write_all(const output::Place& data);

}  // namespace effects
