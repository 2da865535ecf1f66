#pragma once

#include <vector>

#include "world/sky/sky_step.h"

namespace qm {

// The clouds over the map. They stay in a wide box around the view: one that the wind has blown out of it comes back
// on the other side, as another one.
class Clouds {
public:
    struct Cloud {
        std::size_t picture;
        double x, y;  // of its upper left corner, in pixels of the map
        double speed; // pixels in a beat
    };

    // `pictures` are the sizes of those that there are; without any there are no clouds.
    Clouds(std::vector<Size> pictures, int most) : pictures_(std::move(pictures)), most_(most) {}

    // `pace` is how many times its own speed each one goes.
    void update(const SkyStep& step, PointF direction, double pace);

    const std::vector<Cloud>& all() const { return clouds_; }

private:
    void gather(const SkyStep& step);
    Cloud upwind(const SkyStep& step, PointF direction, const Rect& box) const;

    std::vector<Size> pictures_;
    int most_;
    std::vector<Cloud> clouds_;
};

} // namespace qm
