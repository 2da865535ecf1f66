#pragma once

#include "world/draw/frame.h"

namespace qm {

// The "!" or "?" over the names of those who give quests. All of them show the same.
void draw_quest_markers(const FrameContext& frame);

} // namespace qm
