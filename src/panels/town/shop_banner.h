#pragma once

#include "base/clock.h"
#include "engine/canvas.h"

namespace qm {

// The golden band over the gallery. It sparkles, and now and then a light sweeps across it.
void draw_shop_banner(Canvas& canvas, const Rect& place, Tick now);

} // namespace qm
