/*
 * Works out what a character gains from given experience or from being put on a level, as a
 * `PlayerChange`; the record itself stays as it is. `change_by_exp` climbs level by level with
 * random luck through `grow`, while `change_to_level` computes the usual values of the level
 * directly. Both finish a new level with `put_on_level`, which fills up hit points and mana.
 */
#include "server/realm/experience.h"

#include <algorithm>

#include "base/numbers.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/snapshot.h"
#include "server/store/record_rules.h"

namespace qm {
namespace {

// The class's extra from level 11 on is added once, however far above that the level is.
Maxima maxima_reached(std::int64_t level, std::string_view jobclass) {
    Maxima reached = compute_max_hp_mp(level, jobclass);
    if (const ClassGrowth* growth = class_growth(jobclass); growth && level > CLASS_CHOICE_LEVEL) {
        reached.hp += growth->from_level_11.hp;
        reached.mp += growth->from_level_11.mp;
    }
    return reached;
}

void grow(std::int64_t level, std::string_view jobclass, Tally& stats, Maxima& maxima, Random& random) {
    add_luck_of_level(stats, random);
    if (const ClassGrowth* growth = class_growth(jobclass)) {
        // `class_gifts` counts all gifts up to a level, so the difference is what this one level
        // brings, which may be none.
        stats.add_all(growth->stats, class_gifts(level) - class_gifts(level - 1));
    }
    const Maxima reached = maxima_reached(level, jobclass);
    // Maxima that are already higher than the level's usual ones are kept.
    maxima = {std::max(maxima.hp, reached.hp), std::max(maxima.mp, reached.mp)};
}

// At full strength.
void put_on_level(PlayerChange& change, std::int64_t level, const Maxima& maxima, const Tally& stats) {
    // The current values are filled to the full maxima, but the stored maxima leave out the share
    // of the gear, which would otherwise count twice when it is added again.
    const Maxima given = without_gear(maxima, stats);
    change.set["level"] = level;
    change.set["hp"] = maxima.hp, change.set["max_hp"] = given.hp;
    change.set["mp"] = maxima.mp, change.set["max_mp"] = given.mp;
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
    // Each level takes its price out of `exp`. If levels 1 and 2 cost 100 and 150, somebody on
    // level 1 with 260 points would end on level 3 with 10 left. On `MAX_LEVEL` the rest simply
    // stays.
    while (level < MAX_LEVEL && exp >= exp_to_next_level_for(level)) {
        exp -= exp_to_next_level_for(level);
        grow(++level, jobclass, change.stats, own, random);
    }

    change.set["exp"] = exp;
    // A record without a total gets one derived from its old level and experience before the
    // amount is added.
    change.set["total_exp"] = player.whole("total_exp", total_exp_from_level_exp(old_level, old_exp)) + amount;
    if (level > old_level) {
        put_on_level(change, level, maxima_at(level, jobclass, stats, own), stats);
    } else {
        // Without a new level nobody is healed; only values below the least allowed are lifted.
        if (player.hp() < 1) change.set["hp"] = 1;
        if (player.whole("mp") < 0) change.set["mp"] = 0;
    }
    return change;
}

PlayerChange change_to_level(const PlayerRecord& player, std::int64_t level) {
    const std::string jobclass = canon_jobclass_name(player.text("jobclass"));
    Tally usual = BASE_STATS;
    // Half a point for each level after the first, rounded down: 4 on level 10, 5 on level 11.
    for (const std::string_view stat : LUCKY_STATS) usual.add(stat, (level - 1) / 2);
    if (const ClassGrowth* growth = class_growth(jobclass)) usual.add_all(growth->stats, class_gifts(level));

    PlayerChange change;
    const Tally stats = stats_of(player), gear = gear_bonus(player_from_dict(player.fields()).gear);
    for (const auto& [stat, value] : usual) {
        // The change holds differences, not totals. The record's stats include the gear, so it is
        // added to the usual value before comparing; otherwise its bonus would be taken away.
        const std::int64_t difference = value + gear[stat] - stats[stat];
        if (difference != 0) change.stats.set(stat, difference);
    }
    put_on_level(change, level, maxima_at(level, jobclass, stats, maxima_reached(level, jobclass)), stats);
    change.set["total_exp"] = total_exp_from_level_exp(level, player.whole("exp"));
    return change;
}

} // namespace qm
