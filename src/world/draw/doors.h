#pragma once

#include "world/draw/frame.h"

namespace qm {

// The closed doors, and the light that falls out of the open ones: whoever has just opened one stands before it.
void draw_doors(const FrameContext& frame);
// The tiles before the open doors in view, which lie in that light.
std::vector<Tile> lit_steps(const FrameContext& frame);

} // namespace qm
