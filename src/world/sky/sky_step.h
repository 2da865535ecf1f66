#pragma once

#include <cmath>

#include "base/random.h"
#include "engine/geometry.h"

namespace qm {

enum class Precipitation { none, rain, snow };

// What the parts of the sky are moved on by, from one frame to the next. Places are pixels of the map.
struct SkyStep {
    // What drifts and trembles does so in sixtieths of a second, however many frames there are.
    static constexpr double BEAT_MS = 1000.0 / 60;

    double now_ms;    // only its differences count
    double passed_ms; // since the last step, and never so much that anything leaps
    Rect view;        // what the screen shows
    Size map;
    Random& random;

    double seconds() const { return now_ms / 1000; }
    // How many beats have begun since the last step.
    int beats() const { return int(std::floor(now_ms / BEAT_MS) - std::floor((now_ms - passed_ms) / BEAT_MS)); }
    // A whole number; both ends can come up. Where `high` lies below `low`, it is `low`.
    int whole(int low, int high) const { return int(random.whole(low, std::max(low, high))); }
    float real(double low, double high) const { return float(random.real(low, high)); }
};

} // namespace qm
