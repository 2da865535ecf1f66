/*
 * Decides when a character is asked for a class and applies the answer.
 * `maybe_select_class_at_level_10` only sets the flag `class_selecting`; the answer comes in later
 * through `adopt_class`, which clears the flag and works in a fixed order: name, stats, maxima,
 * look, abilities, and last the message to the server. A first class adds its growth to the stats
 * that are there, while a change of class resets the skill tree and builds the stats anew from the
 * base. On both ways the maxima without gear are compared with those from before, and then hp and
 * mp are filled up.
 */
#include "characters/class_choice.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"

namespace qm {
namespace {

// The stats as if the character had been of this class from the start, with the gear he wears.
void reroll_stats_for_class(Player& player, const ClassGrowth* growth, Random& random) {
    // This drops everything, also what the gear had added, so the lines below must put each part
    // back.
    player.stats = BASE_STATS;
    // Level 1 has no roll of its own: a character of level 10 gets nine, for the levels 2 to 10.
    for (std::int64_t level = 2; level <= player.level; ++level) add_luck_of_level(player.stats, random);
    // Without a growth for the class there is only the base, the luck and the gear.
    if (growth) player.stats.add_all(growth->stats, class_gifts(player.level));
    for (std::size_t i = 0; i < GAMEPLAY_SLOT_COUNT; ++i) {
        if (const auto& item = player.gear[static_cast<GearSlot>(i)]) player.stats.add_all(item->stat_bonus());
    }
    // `recompute_set_bonuses` first subtracts the bonuses that are noted here. The fresh stats do
    // not contain them, so without this line they would be taken off once too often.
    player.active_set_bonuses.clear();
    recompute_set_bonuses(player);
    log_line("[CLASS][REROLL] {} -> {} stats={}", player.name, player.jobclass, write_json(to_json(player.stats)));
}

// What a first class brings. One gain may have taken him past its level: he misses nothing of the levels above.
Maxima grow_into_class(Player& player, const ClassGrowth& growth) {
    // The level at which the choice counts as made: a character of level 12 is treated as if he
    // had chosen at `CLASS_CHOICE_LEVEL` and then gained the rest.
    const std::int64_t first = std::min<std::int64_t>(player.level, CLASS_CHOICE_LEVEL);
    // `adopt_class` has written the new class into the player by now; the formula for the class
    // depends on that.
    const Maxima own = compute_max_hp_mp(first, player.jobclass), without = compute_max_hp_mp(first, "");
    Maxima maxima{std::max(own.hp + growth.first_choice.hp, without.hp),
                  std::max(own.mp + growth.first_choice.mp, without.mp)};
    // The gifts of the levels before the choice are left out. With the choice at level 10, a
    // character of level 12 gets `class_gifts(12) - class_gifts(9)`.
    player.stats.add_all(growth.stats, class_gifts(player.level) - class_gifts(first - 1));
    // Each level above the choice takes the higher of the sum so far and the formula, and adds the
    // gain of the class on top. For level 12 this runs for 11 and 12, for level 10 not at all.
    for (std::int64_t level = first + 1; level <= player.level; ++level) {
        const Maxima formula = compute_max_hp_mp(level, player.jobclass);
        maxima = {std::max(maxima.hp, formula.hp) + growth.from_level_11.hp,
                  std::max(maxima.mp, formula.mp) + growth.from_level_11.mp};
    }
    return maxima;
}

} // namespace

ActionResult class_pending_result(const Player& player) {
    return level_up_result(player,
                           fmt::format("{} reached level {}! (Class selection pending)", player.name, player.level));
}

void maybe_select_class_at_level_10(Player& player, bool choice_is_ahead) {
    // The flag is written at every call, so it also goes out again when the condition no longer
    // holds. A class name of nothing but blanks counts as none.
    player.class_selecting = player.level >= CLASS_CHOICE_LEVEL && (choice_is_ahead || trim(player.jobclass).empty());
}

ActionResult adopt_class(Player& player, std::string_view chosen, const Surroundings& around) {
    // Any answer ends the question, also one that names no class or the old one.
    player.class_selecting = false;
    const std::string previous = canon_jobclass_name(player.jobclass);
    // Both names are compared in their canonical form, so another way of writing the same class is
    // no change.
    const std::string jobclass = canon_jobclass_name(chosen);
    if (jobclass.empty()) return class_pending_result(player);
    if (jobclass == previous) {
        log_line("[CLASS][KEEP] {} kept class {}.", player.name, jobclass);
        return ActionResult(fmt::format("{} keeps the class {}.", player.name, jobclass));
    }

    player.jobclass = jobclass;
    log_line("[CLASS][CHOSEN] {} -> {}", player.name, jobclass);
    const ClassGrowth* growth = class_growth(jobclass);
    // Taken before the stats change, as the floor for the new maxima.
    const Maxima before = own_maxima(player);
    Maxima grown = before;
    // The reset of the skills comes first: the reroll starts from `BASE_STATS` and so has the last
    // word on the stats. `grown` stays at `before` here, and a change of class therefore raises no
    // maxima.
    if (!previous.empty()) {
        const std::string told = respec_skill_tree(player).text;
        log_line("[CLASS][RESPEC] {} changed class {} -> {}; {}", player.name, previous, jobclass, told);
        reroll_stats_for_class(player, growth, around.random);
    } else if (growth) {
        grown = grow_into_class(player, *growth);
    }
    // Maxima never fall here, though a Mage's own are lower than those of somebody without a class.
    set_own_maxima(player, {std::max(grown.hp, before.hp), std::max(grown.mp, before.mp)});
    // Only after `set_own_maxima`, so that he is filled up to the new maxima.
    player.hp = player.max_hp;
    player.mp = player.max_mp;
    log_line("[CLASS][MAXCALC] before=({},{}) class=({},{}) -> ({},{})", before.hp, before.mp, grown.hp, grown.mp,
             player.max_hp, player.max_mp);
    if (can_autoset_class_sprite(player.look.sprite_path)) {
        // Without a sheet for the class he keeps the one he has.
        if (std::string sheet = class_sprite_for(jobclass); !sheet.empty()) player.look.sprite_path = std::move(sheet);
    }
    guarantee_abilities(player);

    if (around.link) {
        // By now the character is complete, so the data that goes out holds the new class, maxima
        // and sheet.
        guarded("[CLASS][WARN] Failed to send class selection update:", [&] {
            // Progress alone: the server may have moved him meanwhile, and he must neither go back nor lose his class.
            json::object data = to_dict(player);
            data["progress_only"] = true;
            data["skill_tree_respec"] = true; // the record may still hold skills of other classes
            around.link->send({{"type", "player_update"}, {"player_id", player.id}, {"data", std::move(data)}});
            log_line("[CLASS][SYNC] Sent player_update with jobclass={} for {}", jobclass, player.id);
        });
    }
    if (previous.empty()) {
        return level_up_result(
            player, fmt::format("{} reached level {} and became a {}!", player.name, player.level, jobclass));
    }
    return level_up_result(
        player, fmt::format("{} reached level {} and changed class {} -> {}! Skill tree reset and stats rerolled.",
                            player.name, player.level, previous, jobclass));
}

} // namespace qm
