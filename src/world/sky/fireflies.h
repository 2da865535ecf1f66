#pragma once

#include <vector>

#include "model/map_document.h"
#include "world/sky/sky_step.h"

namespace qm {

// Points of light that come out around the view, wander for a few seconds and go out.
class Fireflies {
public:
    struct Firefly {
        PointF at, speed; // pixels of the map, and those in 16 ms
        double born_ms, life_ms;
        int radius; // of its light
        int middle_alpha;
        double twinkle, phase; // radians a second, and radians

        int alpha(double now_ms) const;
    };

    explicit Fireflies(std::size_t most) : most_(most) {}

    // While `more` is false, those that are out live to their end. In a cave they keep out of the rock.
    void update(const SkyStep& step, bool more, const MapDocument* cave = nullptr);
    void clear() { fireflies_.clear(); }

    const std::vector<Firefly>& all() const { return fireflies_; }

private:
    std::size_t most_;
    std::vector<Firefly> fireflies_;
    double next_ms_ = 0;
};

} // namespace qm
