/*
 * Counts sleep, stun and shadowstep down by one per call, and takes the shadowstep bonus back out
 * of the stats when its last turn is over.
 */
#include "model/actor.h"

#include <algorithm>

#include "base/log.h"

namespace qm {

void Actor::tick_status_effects() {
    const auto count_down = [this](std::string_view status) {
        const std::int64_t turns = statuses.get(status);
        if (turns > 0) statuses.set(status, turns - 1);
        // True only when the count goes from 1 to 0, so the recovery is logged once.
        return turns == 1;
    };
    if (count_down("sleep")) log_line("[STATUS][SLEEP] {} woke up.", name);
    if (count_down("stun")) log_line("[STATUS][STUN] {} recovered from stun.", name);

    if (shadowstep_turns <= 0 || --shadowstep_turns > 0) return;
    for (const std::string_view stat : {"SPD", "LCK"}) {
        if (!shadowstep_bonus.has(stat)) continue;
        // Floored at 0, in case the stat has meanwhile dropped below the bonus.
        stats.set(stat, std::max<std::int64_t>(0, stats.get(stat) - shadowstep_bonus.get(stat)));
    }
    shadowstep_bonus.clear();
    log_line("[STATUS][SHADOWSTEP] {} fades back into view.", name);
}

} // namespace qm
