#pragma once

#include "world/draw/frame.h"

namespace qm {

// The small animations beside the heads of players who are blind or poisoned.
void draw_status_signs(const FrameContext& frame);

} // namespace qm
