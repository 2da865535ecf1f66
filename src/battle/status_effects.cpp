#include "battle/status_effects.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "battle/balance.h"
#include "rules/fixed_abilities.h"
#include "rules/status.h"

namespace qm {
namespace {

enum Guard { red, blue, none }; // the barrier that stops a status: physical, magic, or neither
enum Trait : unsigned {
    NO_DODGE = 1,
    SLOW = 2,        // charges one turn longer
    BOSS_SHAKES = 4, // a boss may shake it off
    LINGERS = 8,     // on a member, until it is cured
};

struct Effect {
    std::string_view status;
    Guard guard;
    std::int64_t suffers;    // percent of the maximum hit points each turn
    std::int64_t loses_turn; // percent
    double deals, takes;
    unsigned traits;
};

// Silence, blindness, the sandstorm and the three that force an attack do more: see action.cpp.
// clang-format off
constexpr Effect EFFECTS[] = {
    //               barrier suffers loses deals takes
    {"stun",         red,    0,      100,  1,    1,    NO_DODGE | BOSS_SHAKES},
    {"sleep",        blue,   0,      100,  1,    1,    NO_DODGE | BOSS_SHAKES},
    {"frozen",       blue,   0,      100,  1,    1,    NO_DODGE | BOSS_SHAKES},
    {"paralyzed",    blue,   0,      50,   1,    1,    BOSS_SHAKES},
    {"drowsy",       blue,   0,      25,   1,    1,    BOSS_SHAKES},
    {"charmed",      blue,   0,      0,    1,    1,    BOSS_SHAKES},
    {"confused",     red,    0,      0,    1,    1,    0},
    {"taunted",      blue,   0,      0,    1,    1,    0},
    {"silence",      blue,   0,      0,    1,    1,    0},
    {"blind",        red,    0,      0,    1,    1,    LINGERS},
    {"poison",       red,    6,      0,    1,    1,    LINGERS},
    {"plagued",      red,    6,      0,    1,    1,    0},
    {"bleed",        red,    3,      0,    1,    1,    0}, // for each wound
    {"frostbite",    blue,   4,      0,    1,    1,    0},
    {"dazed",        red,    0,      0,    1,    1,    SLOW},
    {"staggered",    red,    0,      0,    1,    1.15, 0},
    {"bruised",      red,    0,      0,    0.9,  1,    0},
    {"crippled",     red,    0,      0,    1,    1,    NO_DODGE},
    {"weakened",     blue,   0,      0,    0.75, 1,    0},

    {"grounded",     blue,   0,      0,    1,    1,    NO_DODGE},
    {"burned",       blue,   5,      0,    1,    1,    0},
    {"shocked",      blue,   0,      0,    1,    1,    SLOW},
    {"chilled",      blue,   0,      0,    1,    1,    NO_DODGE},
    {"windshear",    blue,   0,      0,    1,    1,    0},

    {"molten",       none,   8,      0,    1,    1,    0},
    {"magnetized",   none,   0,      0,    1,    1.15, NO_DODGE},
    {"permafrost",   none,   0,      0,    0.75, 1,    0},
    {"sandstorm",    none,   3,      0,    1,    1,    0},
    {"brittle",      none,   0,      0,    1,    1.25, 0},
    {"crushed",      none,   20,     0,    1,    1,    0},
    {"scorched",     none,   20,     0,    1,    1,    0},
    {"razorwind",    none,   20,     0,    1,    1,    0},
    {"plasma_burst", none,   20,     0,    1,    1,    0},
    {"vaporize",     none,   20,     0,    1,    1,    0},
    {"wildfire",     none,   20,     0,    1,    1,    0},
    {"stormchain",   none,   20,     0,    1,    1,    0},
    {"coldfront",    none,   20,     0,    1,    1,    0},
};

constexpr auto ELEMENTS = std::to_array<std::string_view>({"grounded", "burned", "shocked", "chilled", "windshear"});
constexpr std::string_view REACTIONS[5][5] = {
    // earth     fire        lightning       ice           wind
    {"crushed", "molten",   "magnetized",   "permafrost", "sandstorm"},  // earth
    {"",        "scorched", "plasma_burst", "vaporize",   "wildfire"},   // fire
    {"",        "",         "paralyzed",    "brittle",    "stormchain"}, // lightning
    {"",        "",         "",             "frozen",     "coldfront"},  // ice
    {"",        "",         "",             "",           "razorwind"},  // wind
};
// clang-format on

const Effect& effect_of(std::string_view status) {
    static constexpr Effect HARMLESS{"", blue, 0, 0, 1, 1, 0};
    const auto* effect = std::ranges::find(EFFECTS, status, &Effect::status);
    return effect == std::end(EFFECTS) ? HARMLESS : *effect;
}

std::vector<const Effect*> effects_on(const Actor& actor) {
    std::vector<const Effect*> running;
    for (const auto& [status, turns] : actor.statuses) {
        if (turns > 0) running.push_back(&effect_of(status));
    }
    return running;
}

std::int64_t count_with(const Actor& actor, Trait trait) {
    return std::ranges::count_if(effects_on(actor), [trait](const Effect* effect) { return effect->traits & trait; });
}

// What a new element makes with the one that the target has already, which ends. Nothing without two elements.
std::optional<AppliedStatus> react(Actor& target, std::string_view status) {
    const auto* coming = std::ranges::find(ELEMENTS, status);
    const auto* there = std::ranges::find_if(ELEMENTS, [&](std::string_view one) { return target.has_status(one); });
    if (coming == ELEMENTS.end() || there == ELEMENTS.end()) return std::nullopt;
    target.statuses.set(*there, 0);
    const std::string_view result =
        REACTIONS[std::min(coming, there) - ELEMENTS.begin()][std::max(coming, there) - ELEMENTS.begin()];
    return AppliedStatus{std::string(result), std::ranges::find(status_table(), result, &StatusInfo::canonical)->turns};
}

bool is_blocked(Barriers& barriers, Guard guard) {
    std::int64_t& points = guard == red ? barriers.physical : barriers.magic;
    if (guard == none || points <= 0) return false;
    --points;
    return true;
}

} // namespace

Suffering suffering_of(const Fighter& fighter) {
    Suffering suffering;
    std::int64_t percent = 0;
    for (const auto& [status, turns] : fighter->statuses) {
        const std::int64_t each = turns > 0 ? effect_of(status).suffers : 0;
        if (each == 0) continue;
        const std::int64_t wounds = status == "bleed" ? fighter->statuses["bleed_stacks"] : 1;
        percent += each * bound<std::int64_t>(wounds, 1, balance::MOST_BLEEDING_WOUNDS);
        suffering.causes.push_back(status);
    }
    const std::int64_t share = fighter.is_boss() ? balance::BOSS_SUFFERS_ONE_IN : 1;
    if (percent > 0) suffering.damage = std::max<std::int64_t>(1, fighter->max_hp * percent / (100 * share));
    return suffering;
}

std::optional<std::string_view> lost_turn(const Actor& actor, Random& random) {
    for (const Effect& effect : EFFECTS) {
        if (effect.loses_turn > 0 && actor.has_status(effect.status) && happens(random, effect.loses_turn)) {
            return effect.status;
        }
    }
    return std::nullopt;
}

bool is_helpless(const Actor& actor) {
    return std::ranges::any_of(effects_on(actor), [](const Effect* effect) { return effect->loses_turn == 100; });
}

bool can_dodge(const Actor& actor) { return count_with(actor, NO_DODGE) == 0; }

double damage_factor(const Actor& actor, const Actor& target) {
    double factor = 1;
    for (const Effect* effect : effects_on(actor)) factor *= effect->deals;
    for (const Effect* effect : effects_on(target)) factor *= effect->takes;
    return factor;
}

std::int64_t extra_charge_turns(const Actor& actor) { return count_with(actor, SLOW); }

Affliction afflict(Fighter& target, const AppliedStatus& status, Random& random) {
    AppliedStatus coming{canonical_status_name(status.name), status.duration, status.stacks};
    if (const auto made = react(*target, coming.name)) {
        coming = *made;
    } else if (is_blocked(target->barriers, effect_of(coming.name).guard)) {
        return {.word = Report::BLOCKED};
    }
    if (target.is_boss() && (effect_of(coming.name).traits & BOSS_SHAKES) && happens(random, balance::BOSS_RESISTS)) {
        return {.word = Report::RESISTED};
    }
    apply_status(*target, coming);
    return {.taken = coming};
}

void count_down(Fighter& fighter, const std::vector<AppliedStatus>& fresh) {
    std::vector<std::string> over;
    for (const auto& [status, turns] : Tally(fighter->statuses)) {
        const bool lingers = fighter.is_member() && (effect_of(status).traits & LINGERS);
        const bool is_fresh = std::ranges::find(fresh, status, &AppliedStatus::name) != fresh.end();
        if (turns <= 0 || status == "bleed_stacks" || lingers || is_fresh) continue;
        if (turns == 1) {
            over.push_back(status);
        } else {
            fighter->statuses.set(status, turns - 1);
        }
    }
    clear_statuses(*fighter, over);
}

void end_all_statuses(Actor& actor) {
    for (const auto& [status, turns] : Tally(actor.statuses)) actor.statuses.set(status, 0);
    actor.taunt_target_ids.clear();
    set_shadow_step(actor, 0);
}

void set_shadow_step(Actor& actor, std::int64_t turns) {
    actor.stats.add_all(actor.shadowstep_bonus, -1);
    actor.shadowstep_bonus = turns > 0 ? Tally{{"SPD", SHADOW_STEP_SPD}, {"LCK", SHADOW_STEP_LCK}} : Tally();
    actor.stats.add_all(actor.shadowstep_bonus);
    actor.shadowstep_turns = turns;
}

} // namespace qm
