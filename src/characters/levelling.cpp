/*
 * Turns experience into levels and works out the maxima of hit points and mana that belong to
 * them. `gain_exp` pays for one level at a time and calls `level_up` for each, which raises maxima
 * and stats, heals the character and tells the server. The maxima are stored with gear included,
 * so the code takes the gear's share out before it compares and puts it back afterwards.
 * `maxima_at` holds that rule for players and for bare numbers alike.
 */
#include "characters/levelling.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text_or_null.h"
#include "characters/class_choice.h"
#include "characters/skill_points.h"
#include "model/job_class.h"

namespace qm {
namespace {

// Tells the server what a level changed. It carries no position, so that it never moves anybody.
void sync_level(const Player& player, const Surroundings& around) {
    // Only the character's own screen reports him, so that several screens don't report the same
    // level.
    if (!around.link || player.id.empty() || !is_local(player, around)) return;
    around.link->send({{"type", "player_update"},
                       {"player_id", player.id},
                       {"data",
                        {{"level", player.level},
                         {"exp", player.exp},
                         {"total_exp", player.total_exp},
                         {"hp", player.hp},
                         {"mp", player.mp},
                         {"max_hp", player.max_hp},
                         {"max_mp", player.max_mp},
                         {"stats", to_json(player.stats)},
                         {"jobclass", text_or_null(player.jobclass)},
                         {"skill_points_total", player.skill_points_total},
                         {"skill_tree_ranks", to_json(player.skill_tree_ranks)}}}});
}

void celebrate(Player& player, const Surroundings& around) {
    // Unlike `sync_level`, this isn't kept to local characters; the link gets the player along
    // with the message.
    if (!around.link) return;
    around.link->celebrate_level_up(player, {{"type", "level_up_fx"},
                                             {"player_id", player.id},
                                             {"level", player.level},
                                             {"map", player.map},
                                             {"x", player.x},
                                             {"y", player.y}});
}

void add_class_bonus(Player& player, const ClassGrowth& growth) {
    const auto [hp, mp] = growth.from_level_11;
    if (hp == 0 && mp == 0) return;
    // The maximum grows first and the current value is then set to it, so the bonus also leaves
    // him at full health.
    player.hp = player.max_hp += hp;
    player.mp = player.max_mp += mp;
    log_line("[LEVEL UP][CLASSBONUS] +HP:{} +MP:{} -> ({},{})", hp, mp, player.max_hp, player.max_mp);
}

// The level must rise first, because the maxima and the shares of the class below are worked out
// from it.
ActionResult level_up(Player& player, const Surroundings& around) {
    ++player.level;
    guarantee_abilities(player); // each level earns a skill point
    // Who has more than his maximum keeps it for good.
    player.max_hp = std::max(player.max_hp, player.hp);
    player.max_mp = std::max(player.max_mp, player.mp);
    // Gear is taken out and put back, so that it isn't counted twice. With a maximum of 120, of
    // which 20 come from gear, his own is 100; if the new level's formula gives 105 and nothing is
    // higher, the new maximum is 125.
    set_own_maxima(player, own_maxima(player));
    player.hp = player.max_hp;
    player.mp = player.max_mp;
    add_luck_of_level(player.stats, around.random);

    // Ends the level-up early: the class stats, the message and the celebration below are left out
    // while the choice is pending.
    if (player.level == CLASS_CHOICE_LEVEL && (player.jobclass.empty() || !is_local(player, around))) {
        return class_pending_result(player);
    }
    if (const ClassGrowth* growth = class_growth(player.jobclass)) {
        // The difference is one share of the class stats up to CLASS_CHOICE_LEVEL, and two for
        // each level beyond it.
        player.stats.add_all(growth->stats, class_gifts(player.level) - class_gifts(player.level - 1));
        if (player.level > CLASS_CHOICE_LEVEL) add_class_bonus(player, *growth);
    }
    // Comes after the growth of the class, so that the message carries the finished stats.
    guarded("[LEVEL][SYNC][WARN]", [&] { sync_level(player, around); });
    guarded("[LEVELUP][FX][ERR]", [&] { celebrate(player, around); });
    return level_up_result(player, fmt::format("{} reached level {}!", player.name, player.level));
}

} // namespace

std::int64_t exp_to_next_level(const Player& player) { return exp_to_next_level_for(player.level); }

std::optional<ActionResult> gain_exp(Player& player, std::int64_t amount, const Surroundings& around) {
    amount = bound(amount, -MAX_EXP, MAX_EXP);
    // Losses don't lower the total, which counts gains only.
    if (amount > 0) player.total_exp += amount;
    player.exp += amount;
    std::optional<ActionResult> result;
    while (player.exp >= exp_to_next_level(player)) {
        // The price has to be paid before `level_up` raises the level, since it depends on the
        // level. If this level costs 100 and the next 120, then 250 points give two levels and
        // leave 30.
        player.exp -= exp_to_next_level(player);
        result = level_up(player, around);
    }
    // A gain without a new level ends here, and nothing is sent.
    if (!result) return result;
    // For a level that waits for the choice of a class this is the only message, as `level_up`
    // returned before its own.
    guarded("[LEVEL][SYNC][WARN]", [&] { sync_level(player, around); });
    return result;
}

void clamp_hp_mp(Player& player) {
    player.hp = std::min(player.hp, player.max_hp);
    player.mp = std::min(player.mp, player.max_mp);
}

void recalculate_max_hp_mp(Player& player) {
    // Zeros leave the decision to the two formulas in `maxima_at`.
    set_own_maxima(player, {0, 0});
    log_line("[RECALC] {} level {} ({}) -> max HP: {}, max MP: {}", player.name, player.level,
             player.jobclass.empty() ? "No Class" : player.jobclass, player.max_hp, player.max_mp);
}

Maxima own_maxima(const Player& player) { return without_gear({player.max_hp, player.max_mp}, player.stats); }

void set_own_maxima(Player& player, Maxima given) {
    const Maxima maxima = maxima_at(player.level, player.jobclass, player.stats, given);
    player.max_hp = maxima.hp;
    player.max_mp = maxima.mp;
    clamp_hp_mp(player);
}

Maxima without_gear(Maxima maxima, const Tally& stats) { return {maxima.hp - stats["HP"], maxima.mp - stats["MP"]}; }

Maxima maxima_at(std::int64_t level, std::string_view jobclass, const Tally& stats, Maxima given) {
    const Maxima formula = compute_max_hp_mp(level, jobclass);
    // The highest level without a class, or the present one if that is lower. It keeps a class
    // with a weaker formula from taking points away.
    const Maxima before_class = compute_max_hp_mp(std::min(level, CLASS_CHOICE_LEVEL - 1), "");
    const std::int64_t hp = std::max({given.hp, formula.hp, before_class.hp}),
                       mp = std::max({given.mp, formula.mp, before_class.mp});
    // Gear is added only after the highest value is chosen, so it can't hide a low one. Given 90,
    // formula 100, before the class 105 and gear 20 make 125. Gear may also subtract, but hit
    // points stay at 1 or more, while mana may fall to 0.
    return {bound<std::int64_t>(hp + stats["HP"], 1, MAX_POINTS), bound<std::int64_t>(mp + stats["MP"], 0, MAX_POINTS)};
}

const ClassGrowth* class_growth(std::string_view jobclass) {
    // Static, because callers get a pointer into this table and may keep it.
    static const ClassGrowth CLASSES[] = {
        // clang-format off
        //                with each level          from 11: HP MP   first choice: HP MP
        {"Warrior",      {{"STR", 1}},                     {5, 0},               {5, 0}},
        {"Mage",         {{"INT", 1}},                     {0, 3},               {0, 2}},
        {"Cleric",       {{"INT", 1}},                     {0, 3},               {0, 2}},
        {"Thief",        {{"SPD", 1}, {"LCK", 1}},         {0, 0},               {0, 0}},
        {"Lancer",       {{"STR", 1}},                     {4, 0},               {0, 0}},
        {"Archer",       {{"SPD", 1}, {"LCK", 1}},         {0, 0},               {0, 0}},
        {"Beast Master", {{"INT", 1}, {"SPD", 1}},         {2, 2},               {2, 2}},
        // clang-format on
    };
    const std::string name = canon_jobclass_name(jobclass);
    const auto* row = std::find_if(std::begin(CLASSES), std::end(CLASSES),
                                   [&](const ClassGrowth& growth) { return growth.name == name; });
    return row == std::end(CLASSES) ? nullptr : row;
}

std::int64_t class_gifts(std::int64_t level) {
    // Level 1 has had none. With a choice level of 10, level 12 gives 11 + 2 = 13 shares.
    return level - 1 + std::max<std::int64_t>(0, level - CLASS_CHOICE_LEVEL);
}

void add_luck_of_level(Tally& stats, Random& random) {
    for (const std::string_view stat : LUCKY_STATS) {
        // Each stat makes its own draw, so a level brings between none and four points.
        if (random.whole(0, 1) == 1) stats.add(stat, 1);
    }
}

bool is_local(const Player& player, const Surroundings& around) {
    return !around.link || around.link->is_local(player);
}

ActionResult level_up_result(const Player& player, std::string text) {
    ActionExtras extras;
    extras.level_up = player.level;
    return ActionResult(std::move(text), 0, std::move(extras));
}

} // namespace qm
