/*
 * Draws a new breath for all lights once more than 50 ms have gathered, and new trembles when a
 * beat begins.
 */
#include "world/sky/flicker.h"

namespace qm {

void Flicker::update(const SkyStep& step) {
    constexpr double BREATH_MS = 50;
    held_ms_ += step.passed_ms;
    if (held_ms_ > BREATH_MS) {
        breath_ = step.whole(-4, 4);
        held_ms_ = 0;
    }
    if (step.beats() == 0) return;
    for (PointF& tremble : trembles_) tremble = {float(step.whole(-2, 2)), float(step.whole(-2, 2))};
}

} // namespace qm
