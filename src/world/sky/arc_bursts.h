#pragma once

#include <optional>
#include <vector>

#include "world/sky/sky_step.h"

namespace qm {

// When the arcs in people's auras crackle. There is one rhythm for all of them: a burst climbs from the feet to the
// chest, band by band, and after a rest comes the next.
class ArcBursts {
public:
    struct Arc {
        int band;      // counted from the feet
        double height; // from 0 at the feet towards 1
        double tilt;   // radians
    };

    void update(const SkyStep& step);

    // The arc that is seen now; nothing between two bursts.
    const std::optional<Arc>& arc() const { return arc_; }

private:
    std::optional<double> next_ms_;
    double begins_ms_ = 0, ends_ms_ = 0;
    std::vector<double> tilts_; // one for each band
    std::optional<Arc> arc_;
};

} // namespace qm
