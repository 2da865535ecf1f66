#include "client/frame_pace.h"

#include <algorithm>

namespace qm {

Tick FramePace::next(Tick now, int most) {
    // A frame is due by when the last one should have begun, or each small delay would add up. A long one isn't made up
    // for.
    const Tick due = last_ + std::chrono::nanoseconds(1s) / most;
    last_ = std::max(due, now);
    return due;
}

bool FramePace::driver_waits(Tick now, int rate) {
    if (!driver_waits_) return false;
    const auto shortest = std::chrono::nanoseconds(900ms) / rate;
    early_ = now - last_ < shortest ? early_ + 1 : 0;
    last_ = now;
    return driver_waits_ = early_ < rate;
}

} // namespace qm
