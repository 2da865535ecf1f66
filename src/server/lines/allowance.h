#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace qm {

// How much a client may say before he has to pause. The others hear most of it, so one who never stops would fill up
// their lines until they are closed. A player who plays never notices.
class Allowance {
public:
    // One line, or what he makes the server tell the others.
    void spend(std::size_t bytes) { left_ -= static_cast<std::int64_t>(bytes + FOR_EACH_LINE); }
    bool is_spent() const { return left_ <= 0; }
    // Ten times a second.
    void refill() { left_ = std::min(left_ + 10'000, MOST); }

private:
    static constexpr std::size_t FOR_EACH_LINE = 200; // small ones cost the server something too
    static constexpr std::int64_t MOST = 2'500'000;   // more than the longest line

    std::int64_t left_ = MOST;
};

} // namespace qm
