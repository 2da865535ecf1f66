// The stages that show rain, snow and thunderstorms.
#pragma once

#include "world/draw/frame.h"

namespace qm {

void draw_wet_ground(const FrameContext& frame);
void draw_puddles(const FrameContext& frame);
// Mounds of snow and splashes of rain.
void draw_fallen(const FrameContext& frame);
// The grey light of a rainy day.
void draw_gloom(const FrameContext& frame);
void draw_falling(const FrameContext& frame);
void draw_lightning(const FrameContext& frame);

} // namespace qm
