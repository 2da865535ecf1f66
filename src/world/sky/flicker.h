#pragma once

#include <array>

#include "world/sky/sky_step.h"

namespace qm {

// Flames are never still: all lights breathe together, and each lantern trembles by itself.
class Flicker {
public:
    void update(const SkyStep& step);

    // Pixels that are added to a lantern's reach, from -4 to 4.
    int breath() const { return breath_; }
    // How far the light of the n-th lantern is from its place, up to 2 pixels each way.
    PointF tremble(std::size_t lantern) const { return trembles_[lantern % trembles_.size()]; }

private:
    double held_ms_ = 0;
    int breath_ = 0;
    std::array<PointF, 32> trembles_{};
};

} // namespace qm
