// What statuses do in a fight. Their names and usual turns stand in rules/status.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/random.h"
#include "battle/fighter.h"

namespace qm {

inline bool happens(Random& random, std::int64_t percent) { return random.whole(1, 100) <= percent; }

struct Suffering {
    std::int64_t damage = 0;
    std::vector<std::string> causes;
};
// What a fighter loses at the start of his turn.
Suffering suffering_of(const Fighter& fighter);

// The status that costs an actor this turn, or nothing; and whether one costs him every turn for certain.
std::optional<std::string_view> lost_turn(const Actor& actor, Random& random);
bool is_helpless(const Actor& actor);

bool can_dodge(const Actor& actor);
// What a damage is multiplied by, for the statuses of actor and target.
double damage_factor(const Actor& actor, const Actor& target);
std::int64_t extra_charge_turns(const Actor& actor);

// What came of a status that somebody tried to put on a fighter.
struct Affliction {
    std::optional<AppliedStatus> taken; // it may be another one, which two elements made
    std::string_view word;              // Report::BLOCKED or RESISTED when it was stopped
};
// Elements react, barriers stop, and bosses resist.
Affliction afflict(Fighter& target, const AppliedStatus& status, Random& random);

// The end of a fighter's own turn: every status runs down by one, but for what he got in it and a member's poison and
// blindness.
void count_down(Fighter& fighter, const std::vector<AppliedStatus>& fresh = {});
void end_all_statuses(Actor& actor);
// Sets the turns of a shadow step, with the stats that it adds while it lasts.
void set_shadow_step(Actor& actor, std::int64_t turns);

} // namespace qm
