#pragma once

#include <cstdlib>
#include <optional>

#include "base/clock.h"
#include "ui/presses.h"

namespace qm {

// Knows the second half of a double click, which is meant for what the first half has met, and not for what that has
// opened.
class DoubleClick {
public:
    // Once a frame.
    void update(Tick now) { now_ = now; }
    // To be told every event once.
    bool ends_with(const Event& event) {
        constexpr auto LONGEST = 300ms;
        constexpr int UNSTEADY = 16; // pixels that a hand or a finger may be off
        if (!is_left_press(event)) return false;
        const Point way = event.at - at_;
        const bool ends =
            began_ && now_ - *began_ < LONGEST && std::abs(way.x) <= UNSTEADY && std::abs(way.y) <= UNSTEADY;
        began_ = now_;
        at_ = event.at;
        return ends;
    }

private:
    Tick now_;
    std::optional<Tick> began_;
    Point at_;
};

} // namespace qm
