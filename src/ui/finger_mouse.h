#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "engine/input.h"

namespace qm {

// Makes the mouse and its left button of a finger, so that whatever can be clicked can be tapped. The pointer stays
// where the finger left, and with it a tooltip, until a finger does something else.
class FingerMouse {
public:
    std::vector<Event> translate(const Event& finger);
    // For a finger that is something else: the release that is owed for it, and the end of a pointer that nobody holds.
    std::vector<Event> pass_over(std::int64_t finger);
    // The releases that are owed for all fingers.
    std::vector<Event> let_go();

private:
    std::vector<Event> let_go(std::int64_t finger);

    std::map<std::int64_t, Point> down_; // the fingers that are down, and where each one was last
    bool points_ = false;
};

} // namespace qm
