#pragma once

#include "base/clock.h"
#include "characters/player.h"

namespace qm {

// How fast a character walks: everybody alike, but for one pair of boots.
struct Pace {
    Milliseconds step{320}, frame{80};
};
Pace pace_of(const Player& player);
// Whether he wears the boots that are faster. They also leave a trail.
bool wears_fast_boots(const Player& player);

} // namespace qm
