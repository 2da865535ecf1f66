// The stages that show what drifts over the map.
#pragma once

#include "world/draw/frame.h"

namespace qm {

// Plumes over the chimneys, which rise, fade and bend with the wind. They follow from the time alone.
void draw_smoke(const FrameContext& frame);
// The clouds, each with its shadow far below it.
void draw_clouds(const FrameContext& frame);

} // namespace qm
