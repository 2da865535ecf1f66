#pragma once

#include <cstdint>

#include "base/random.h"
#include "characters/player_change.h"
#include "server/store/player_record.h"

namespace qm {

// What experience from the server's own hand does to a character, with all the levels that come of it. Unlike a level
// that is earned in a fight, the extra hit points and mana from level 11 on don't add up from one level to the next.
PlayerChange change_by_exp(const PlayerRecord& player, std::int64_t amount, Random& random);

// Puts a character on a level. He is then as strong as those levels make somebody of his class on average.
PlayerChange change_to_level(const PlayerRecord& player, std::int64_t level);

} // namespace qm
