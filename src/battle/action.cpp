/*
 * Works out what a choice means in the fight: its item, whom it may meet, how long it charges and
 * why it may be refused. candidates gives the pool, and targets_of narrows it to those who are
 * met. An ability's reach comes from its own facts, so both agree whatever the choice claims.
 * Fighters are only read here; where chance decides, the caller hands in the Random.
 */
#include "battle/action.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "base/words.h"
#include "battle/balance.h"
#include "battle/status_effects.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

// An ability's own word counts, not that of whoever sent the choice. An attack that a status forces may meet anybody.
Reach reach_for(const Fighter& actor, const Choice& choice) {
    if (const Ability* ability = actor.ability_for(choice)) return reach_of(ability->facts().target_group);
    // An empty or unknown group means opponents.
    return {choice.target_group == "any" ? Reach::Side::anybody : Reach::Side::opponents};
}

// The list is a copy, so the erase leaves the caller's alone. Whoever stands alone gets himself.
const Fighter* one_but(FighterList fighters, const Fighter& actor, Random& random) {
    std::erase(fighters, &actor);
    return fighters.empty() ? &actor : one_of(fighters, random);
}

} // namespace

Choice choice_of(const Ability& ability) {
    // The target is left for the caller to fill in.
    return {.type = ability.is_spell() ? ActionType::spell : ActionType::skill,
            .name = ability.name(),
            .target_group = ability.facts().target_group,
            .anim = ability.facts().anim,
            .cast_time = ability.facts().cast_time};
}

std::string out_of_place_in_battle(const Item& item) {
    // The slot is asked before the type, so something worn is refused whatever type it claims.
    if (is_one_of(lower(item.slot), {"weapon", "armor", "accessory"})) {
        return fmt::format("by slot: {} slot={}", item.name, item.slot);
    }
    if (is_one_of(lower(item.type), {"equipment", "weapon", "armor", "accessory"})) {
        return fmt::format("by type: {} type={}", item.name, item.type);
    }
    return equal_ignoring_case(item.type, "material") ? "crafting material: " + item.name : "";
}

bool is_usable_in_battle(const Item& item) { return out_of_place_in_battle(item).empty(); }

const Item* item_for(const Fighter& actor, const Choice& choice) {
    // The bag is reached through player(), so enemies have to be turned away first.
    if (choice.type != ActionType::item || !actor.is_member()) return nullptr;
    const Item* item = find_item(choice.name);
    for (const StackedItem& stack : actor.player()->inventory.stacks) {
        // The catalogue goes first, then the first stack of that name. A pointer into the bag
        // holds only as long as the stacks stay unchanged.
        if (!item && stack.item.name == choice.name) item = &stack.item;
    }
    return item && is_usable_in_battle(*item) ? item : nullptr;
}

std::string refusal(const Actor& actor, const Ability& ability) {
    // Silence stops spells but not skills, and it is named before a lack of MP.
    if (ability.is_spell() && actor.has_status("silence")) return fmt::format("{} is silenced.", actor.name);
    if (actor.mp < ability.facts().cost) return fmt::format("{} doesn't have enough MP!", actor.name);
    return {};
}

std::string refusal(const Item& item) { return item.type == "skill_respec" ? "That can't be used now." : ""; }

std::string refusal(const Item& item, const Actor& target) {
    const bool revives = item.type == "revive";
    // Refuses a revival for the living and anything else for the fallen. The format is picked at
    // run time, hence fmt::runtime.
    if (revives == target.is_alive()) {
        return fmt::format(fmt::runtime(revives ? "{} is not KO'd." : "{} is KO'd."), target.name);
    }
    return refusal(item);
}

FighterList candidates(const Fighters& fighters, const Fighter& actor, const Choice& choice) {
    if (choice.type == ActionType::pass) return {};
    // Items go to the members, whatever target group the choice names.
    if (choice.type != ActionType::item) return fighters.within_reach(actor, reach_for(actor, choice).side);
    FighterList members;
    for (const Fighter& member : fighters.members()) members.push_back(&member);
    return members;
}

FighterList targets_of(const Fighters& fighters, const Fighter& actor, const Choice& choice) {
    FighterList pool = candidates(fighters, actor, choice);
    // Leaving here with an empty pool also keeps the modulo below from dividing by zero.
    if (pool.empty() || reach_for(actor, choice).all) return pool;
    const auto named = std::ranges::find(pool, choice.target_id, &Fighter::id);
    if (named != pool.end()) return {*named};

    if (!choice.target_id.empty()) {
        const Fighter* gone = fighters.find(choice.target_id);
        // Somebody no longer listed is judged by his id: "enemy_2" was an enemy, any other id a
        // member's.
        const bool was_member = gone ? gone->is_member() : !choice.target_id.starts_with("enemy_");
        FighterList comrades = pool;
        std::erase_if(comrades,
                      [&](const Fighter* one) { return one->is_member() != was_member || !(*one)->is_alive(); });
        // If nobody of that side is left alive, the whole pool stays.
        if (!comrades.empty()) pool = comrades;
    }
    // The index wraps: target 5 among three fighters is the one at 2.
    return {pool[static_cast<std::size_t>(choice.target) % pool.size()]};
}

std::int64_t charge_turns(const Fighter& actor, const Choice& choice) {
    const Ability* ability = actor.ability_for(choice);
    // Items, passes and unknown abilities never charge; a plain attack can through a status.
    if (!ability && choice.type != ActionType::attack) return 0;
    return (ability ? ability->facts().cast_time : 0) + extra_charge_turns(*actor);
}

// Looks at the statuses alone: it can be true where forced_target finds nobody, as when the
// taunter has fallen.
bool may_be_forced(const Actor& actor) {
    return actor.has_status("charmed") || actor.has_status("confused") || actor.has_status("taunted");
}

const Fighter* forced_target(const Fighters& fighters, const Fighter& actor, Random& random) {
    // Charm outranks confusion, and confusion a taunt.
    if (actor->has_status("charmed")) return one_but(fighters.within_reach(actor, Reach::Side::allies), actor, random);
    if (actor->has_status("confused"))
        return one_but(fighters.within_reach(actor, Reach::Side::anybody), actor, random);
    if (!actor->has_status("taunted") || actor->taunt_target_ids.empty()) return nullptr;
    const Fighter* taunter = fighters.find(actor->taunt_target_ids.front());
    return taunter && (*taunter)->is_alive() ? taunter : nullptr;
}

std::optional<Evasion> evasion(const Actor& actor, const Actor& target, Random& random) {
    // Blind in a sandstorm, 50 + 25 makes 75 percent.
    const std::int64_t miss = (actor.has_status("blind") ? balance::MISS_WHEN_BLIND : balance::MISS) +
                              (actor.has_status("sandstorm") ? balance::MORE_MISS_IN_SANDSTORM : 0);
    if (happens(random, miss)) return Evasion::miss;
    // Ten points of SPD ahead give 3 + 10 = 13 percent; from 22 points on the cap of 25 holds.
    const std::int64_t dodge = std::min(balance::DODGE + target.stats["SPD"] - actor.stats["SPD"], balance::MOST_DODGE);
    // Drawn only after the attack has not missed, so it is a share of what is left.
    if (can_dodge(target) && happens(random, dodge)) return Evasion::dodge;
    return std::nullopt;
}

std::int64_t flee_chance(const Fighters& fighters, const Actor& runner) {
    const FighterList enemies = fighters.living_enemies();
    double mean = 0;
    for (const Fighter* enemy : enemies) {
        // Without living enemies the loop doesn't run, so nothing is divided by zero and the mean
        // stays 0.
        mean += static_cast<double>((*enemy)->stats["SPD"]) / static_cast<double>(enemies.size());
    }
    const double lead = static_cast<double>(runner.stats["SPD"]) - mean;
    // SPD 12 against 8 and 10 leads the mean by 3, so the chance is 50 + 2 * 3 = 56 percent.
    return bound(balance::FLEE + round_even(balance::FLEE_PER_SPD * lead), balance::LEAST_FLEE, balance::MOST_FLEE);
}

} // namespace qm
