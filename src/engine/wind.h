#pragma once

#include "engine/geometry.h"

namespace qm {

// The wind that trees and bushes sway in:
//
//     canvas.draw(tree, at, {.lean = wind.sway(seconds, phase)});
//
// Neighbours get different phases, or a forest would nod in step.
struct Wind {
    PointF direction{1, 0.2f}; // of any length
    float strength = 1.4f;     // how far a top moves, in pixels
    float gust = 0.35f;        // how much stronger and weaker it gets by itself

    // The wind as the settings QM_GL_* have it; QM_GL_FOLIAGE switches it off.
    static Wind from_settings();

    // How far the top of a plant is from its place. `speed` is in radians a second.
    PointF sway(double seconds, double phase, double speed = 2.15) const;
};

} // namespace qm
