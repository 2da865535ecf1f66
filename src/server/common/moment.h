#pragma once

#include "base/clock.h"

namespace qm {

// The time at which something is handled, read once by the outermost loop and passed on: the tick for spacing and
// deadlines, the wall clock for what travels or rests in a file.
struct Moment {
    Tick tick;
    WallTime wall;

    static Moment now() { return {tick_now(), wall_now()}; }
    std::int64_t ms() const { return to_epoch_ms(wall); }
    double seconds() const { return std::chrono::duration<double>(wall.time_since_epoch()).count(); }
    // What the wall clock will show at that tick, for packets that tell of it.
    std::int64_t ms_at(Tick time) const {
        return ms() + std::chrono::duration_cast<std::chrono::milliseconds>(time - tick).count();
    }

    // Tests move both clocks together.
    Moment operator+(std::chrono::milliseconds later) const { return {tick + later, wall + later}; }
};

} // namespace qm
