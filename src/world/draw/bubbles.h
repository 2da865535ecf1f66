#pragma once

#include "world/draw/frame.h"

namespace qm {

// What players have just said on the map's channel, over their heads and in their own colours.
void draw_bubbles(const FrameContext& frame);

// The text's own colour where it can be read on that ground, else a light or a dark one that can.
Rgb readable_on(Rgb ground, Rgb text);

} // namespace qm
