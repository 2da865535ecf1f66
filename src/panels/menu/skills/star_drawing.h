#pragma once

#include "base/clock.h"
#include "engine/canvas.h"
#include "panels/menu/skills/star_chart.h"

namespace qm {

// Draws all of a chart but the night behind it. The selected star pulses with the time.
void draw_star_chart(Canvas& canvas, const StarChart& chart, const Font& font, Tick now);

} // namespace qm
