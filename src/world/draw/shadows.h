#pragma once

#include "engine/canvas.h"

namespace qm {

// The shadow of whoever stands on the ground: dark under his soles, and his own outline lying weakly towards the
// viewer. `ground` is the point on the screen where his feet are, `feet` the same point in his picture; `zoom` is how
// much the picture is enlarged.
void draw_ground_shadow(Canvas& canvas, const Image& figure, Point feet, Point ground, double zoom = 1);

} // namespace qm
