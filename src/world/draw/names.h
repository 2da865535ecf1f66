#pragma once

#include "world/draw/frame.h"

namespace qm {

// The plates over everybody's heads and over what the local player can work at, each where it covers no other.
void draw_names(const FrameContext& frame);

} // namespace qm
