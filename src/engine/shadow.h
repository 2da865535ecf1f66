#pragma once

#include "engine/canvas.h"

namespace qm {

struct ShadowOptions {
    PointF offset{};
    PointF scale{1, 0.72f}; // of the caster's size, at least a twentieth
    Rgba colour{18, 22, 30, 89};
    bool upside_down = false; // away from the viewer instead of towards him
};

// The shadow of a picture drawn at `at`: its flattened silhouette, in the middle below it and ending where it ends.
// Returns the place it takes.
Rect draw_shadow(Canvas& canvas, const Image& caster, Point at, const ShadowOptions& options = {});

} // namespace qm
