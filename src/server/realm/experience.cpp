#include "server/realm/experience.h"

#include <algorithm>

#include "base/numbers.h"
#include "characters/class_choice.h"
#include "characters/levelling.h"
#include "server/store/record_rules.h"

namespace qm {
namespace {

void grow(std::int64_t level, std::string_view jobclass, Tally& stats, Maxima& maxima, Random& random) {
    for (const std::string_view stat : {"STR", "INT", "SPD", "LCK"}) {
        if (random.whole(0, 1) == 1) stats.add(stat, 1);
    }
    Maxima reached = compute_max_hp_mp(level, jobclass);
    if (const ClassGrowth* growth = class_growth(jobclass)) {
        stats.add_all(growth->stats);
        if (level > CLASS_CHOICE_LEVEL) {
            stats.add_all(growth->stats);
            reached.hp += growth->from_level_11.hp;
            reached.mp += growth->from_level_11.mp;
        }
    }
    maxima = {std::max(maxima.hp, reached.hp), std::max(maxima.mp, reached.mp)};
}

} // namespace

PlayerChange change_by_exp(const PlayerRecord& player, std::int64_t amount, Random& random) {
    const std::int64_t old_level = bound<std::int64_t>(player.whole("level", 1), 1, MAX_LEVEL);
    const std::int64_t old_exp = bound<std::int64_t>(player.whole("exp"), 0, MAX_EXP);
    amount = bound<std::int64_t>(amount, 0, MAX_EXP);
    const std::string jobclass = canon_jobclass_name(player.text("jobclass"));

    PlayerChange change;
    std::int64_t level = old_level, exp = old_exp + amount;
    const Tally stats = stats_of(player);
    Maxima own = without_gear(maxima_of(player), stats);
    while (level < MAX_LEVEL && exp >= exp_to_next_level_for(level)) {
        exp -= exp_to_next_level_for(level);
        grow(++level, jobclass, change.stats, own, random);
    }

    change.set["exp"] = exp;
    change.set["total_exp"] = player.whole("total_exp", total_exp_from_level_exp(old_level, old_exp)) + amount;
    if (level > old_level) {
        change.set["level"] = level;
        const Maxima maxima = maxima_at(level, jobclass, stats, own);
        const Maxima given = without_gear(maxima, stats);
        change.set["hp"] = maxima.hp, change.set["max_hp"] = given.hp;
        change.set["mp"] = maxima.mp, change.set["max_mp"] = given.mp;
    } else {
        if (player.hp() < 1) change.set["hp"] = 1;
        if (player.whole("mp") < 0) change.set["mp"] = 0;
    }
    return change;
}

} // namespace qm
