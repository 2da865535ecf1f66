#pragma once

#include <algorithm>

#include "base/clock.h"
#include "ui/presses.h"

namespace qm {

// Slows down a key that is held: the keyboard repeats it some thirty times a second, faster than anybody reads what he
// passes. Each fresh press counts, however quick.
class HeldPace {
public:
    explicit HeldPace(Tick::duration step) : step_(step) {}

    // For each press that would move something. Whether it is a repetition that comes too soon.
    bool refuses(const Event& event, Tick now) {
        if (event.repeated && now - counted_ < step_) return true;
        // A repetition that came a little late doesn't hold up the next one.
        counted_ = event.repeated ? std::max(counted_ + step_, now - step_ / 4) : now;
        return false;
    }

private:
    const Tick::duration step_;
    Tick counted_;
};

} // namespace qm
