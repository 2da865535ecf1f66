#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "engine/input.h"

namespace qm {

// Makes the mouse and its left button of a finger, so that whatever can be clicked can be tapped. The pointer stays
// where the finger left, and with it a tooltip.
class FingerMouse {
public:
    std::vector<Event> translate(const Event& finger);
    // The release that is owed for a finger which is something else from now on, or for all of them.
    std::vector<Event> let_go(std::int64_t finger);
    std::vector<Event> let_go();

private:
    std::map<std::int64_t, Point> down_; // the fingers that are down, and where each one was last
};

} // namespace qm
