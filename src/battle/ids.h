// The ids that clients give to fights, enemies and what is done in a fight.
#pragma once

#include <cstdint>
#include <string>

#include "base/clock.h"
#include "base/random.h"

namespace qm {

// Makes the ids by which a choice and its reports are told from all others: "<actor>:<unix ms>:<1000-9999>".
class ActionIds {
public:
    ActionIds(Tick now, WallTime wall, Random& random) : since_(now), wall_(wall), count_(random.whole(0, 8999)) {}

    std::string next(const std::string& actor_id, Tick now) {
        const WallTime moment = wall_ + std::chrono::duration_cast<WallTime::duration>(now - since_);
        return actor_id + ":" + std::to_string(to_epoch_ms(moment)) + ":" + std::to_string(1000 + count_++ % 9000);
    }

private:
    Tick since_;
    WallTime wall_;
    std::int64_t count_;
};

// An id of a prefix and so many random hexadecimal digits.
inline std::string random_id(std::string prefix, int digits, Random& random) {
    for (int i = 0; i < digits; ++i) prefix += "0123456789abcdef"[random.whole(0, 15)];
    return prefix;
}

} // namespace qm
