// Contact sheets: all pictures of the game at a glance, put together the way players see them.
#pragma once

#include "output/place.h"

namespace look {

// Everything but the sounds must be in `data`.
void write_contact_sheets(const output::Files& data, const output::Place& sheets);

} // namespace look
