// For how long friends wait for one another around a fight. Both programs count it.
#pragma once

#include <chrono>
#include <cstddef>
#include <optional>

#include "base/clock.h"

namespace qm {

// In company the recap of a fight closes by itself after this time.
inline constexpr std::chrono::seconds LONGEST_RECAP{20};
// Whoever follows and has had no say in his fights for this time may leave.
inline constexpr std::chrono::seconds STANDSTILL{30};
// And so may whoever hasn't been out of fights for this time: the enemies may be some whom nobody ever beats.
inline constexpr std::chrono::minutes LONGEST_FIGHT{10};

// Whether a follower has a say in his fights, and an end of them in sight. His leader's client works out all turns: it
// may hang, or answer in his place.
class Say {
public:
    // Whoever goes from one fight right into the next could do nothing in between, not even close the game.
    void fight_begins(Tick now) {
        constexpr std::chrono::seconds BREATHER{2};
        if (free_since_ && now - *free_since_ >= BREATHER) {
            heeded_ = bound_since_ = now;
            turns_without_him_ = 0;
        }
        free_since_.reset();
    }
    // Also when it is won, and he still reads what it brought.
    void fight_is_over(Tick now) {
        if (!free_since_) free_since_ = now;
    }

    // A turn has had its outcome. It took up what he chose, or was one of the `round` after which his own has come.
    void turn_is_over(bool he_chose, std::size_t round, Tick now) {
        turns_without_him_ = he_chose ? 0 : turns_without_him_ + 1;
        if (turns_without_him_ < round) heeded_ = now;
    }

    bool may_leave(Tick now) const { return now - heeded_ >= STANDSTILL || now - bound_since_ >= LONGEST_FIGHT; }

private:
    Tick heeded_{};      // when the fight last went on with him
    Tick bound_since_{}; // without a pause
    std::size_t turns_without_him_ = 0;
    std::optional<Tick> free_since_ = Tick{}; // out of all fights; nothing while he is in one
};

} // namespace qm
