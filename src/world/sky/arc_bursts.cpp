/*
 * Plans one burst at a time, with a random length and a random tilt for each band, and works out
 * from the clock which band is lit.
 */
#include "world/sky/arc_bursts.h"

#include <numbers>

namespace qm {

void ArcBursts::update(const SkyStep& step) {
    const auto rest = [&step] { return step.whole(700, 1100); };
    if (!next_ms_) next_ms_ = step.now_ms + rest();
    if (step.now_ms >= *next_ms_) {
        begins_ms_ = step.now_ms;
        ends_ms_ = begins_ms_ + step.whole(760, 980);
        next_ms_ = ends_ms_ + rest();
        tilts_.resize(std::size_t(step.whole(4, 6)));
        for (double& tilt : tilts_) tilt = step.random.real(-0.5, 0.5) * std::numbers::pi;
    }
    arc_.reset();
    if (tilts_.empty() || step.now_ms < begins_ms_ || step.now_ms >= ends_ms_) return;
    const auto highest = double(tilts_.size() - 1);
    // With five tilts and a burst of 800 ms, 300 ms give 1.5, so band 1 at height 0.25.
    const int band = int((step.now_ms - begins_ms_) / (ends_ms_ - begins_ms_) * highest);
    arc_ = Arc{band, band / highest, tilts_[std::size_t(band)]};
}

} // namespace qm
