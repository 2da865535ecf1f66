#pragma once

#include "world/draw/frame.h"

namespace qm {

// Crowns that tip over their stumps, lie there for a moment and fade.
void draw_falling_trees(const FrameContext& frame);
// The sparks of a pickaxe: they shine by themselves, and more so in the dark.
void draw_sparks(const FrameContext& frame);

} // namespace qm
