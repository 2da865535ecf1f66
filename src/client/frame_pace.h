#pragma once

#include "base/clock.h"

namespace qm {

// When the next frame may begin, so that no core works for frames that nobody sees.
class FramePace {
public:
    // When the next frame may begin after one that was finished `now`, where there may be `most` a second.
    Tick next(Tick now, int most);

    // Whether the driver waits for a screen that shows `rate` frames a second, as it was asked to; told once after each
    // frame that isn't limited. Some drivers say so and don't. What proves it is a whole second's worth of frames that
    // came too early: after a long one several short ones may follow, and drivers take a few in advance.
    bool driver_waits(Tick now, int rate);

private:
    Tick last_{};
    int early_ = 0;
    bool driver_waits_ = true;
};

} // namespace qm
