#pragma once

#include "world/draw/frame.h"

namespace qm {

// Words that stand over a player for a moment and fade: "LEVEL UP", and what came of his work.
void draw_popups(const FrameContext& frame);

} // namespace qm
