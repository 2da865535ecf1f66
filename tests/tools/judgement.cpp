#include "tools/judgement.h"

#include <algorithm>
#include <cmath>

#include "battle/action.h"
#include "battle/balance.h"
#include "battle/outcome.h"

namespace qm {
namespace {

constexpr int SAMPLES = 8;      // of a choice that depends on chance
constexpr double BOOSTED = 1.3; // damage with a boost every turn, less what misses
constexpr double ELIXIR = 50;   // mana

bool costs_a_turn(std::string_view status) {
    return status == "stun" || status == "sleep" || status == "frozen" || status == "paralyze";
}

} // namespace

Worth worth_of(const Fighters& fighters, const Fighter& actor, const Choice& choice, Random& random) {
    Worth sum;
    for (int i = 0; i < SAMPLES; ++i) {
        for (const Fighter& later : work_out(fighters, actor, choice, random).afterwards) {
            const Fighter* before = fighters.find(later.id());
            if (!before) continue;
            const auto lost = static_cast<double>((*before)->hp - later->hp);
            if (before->is_member()) {
                sum.healing -= lost;
                continue;
            }
            sum.damage += lost;
            if (!later->is_alive()) continue;
            for (const auto& [status, turns] : later->statuses) {
                if (costs_a_turn(status)) sum.hindrance += static_cast<double>(turns - (*before)->statuses[status]);
            }
        }
    }
    return {sum.damage / SAMPLES, sum.healing / SAMPLES, sum.hindrance / SAMPLES};
}

Threat threat_of(const Fighter& enemy, const Actor& target) {
    const auto strength = static_cast<double>(enemy->stats.get("STR", enemy->atk));
    const double crits = 1 + static_cast<double>(enemy->stats["LCK"]) / 100;
    const double attack = std::max(1.0, crits * (5 + strength) - static_cast<double>(target.stats["DEF"]) / 3);
    double worst = attack, abilities = 0;
    const double critical = 1.1 * 2 * (5 + strength) - static_cast<double>(target.stats["DEF"]) / 3;
    for (const auto* list : {&enemy->magic, &enemy->skills}) {
        for (const AbilityPtr& ability : *list) {
            const double spell = static_cast<double>(ability->facts().damage + enemy->stats["INT"] / 3);
            const double blow = ability->facts().damage > 0 ? spell : attack;
            worst = std::max(worst, blow);
            abilities += blow / static_cast<double>(enemy->magic.size() + enemy->skills.size());
        }
    }
    if (abilities == 0) return {attack, worst, std::max(worst, critical)};
    const double share =
        static_cast<double>(enemy.is_boss() ? balance::BOSS_USES_ABILITY : balance::MONSTER_USES_ABILITY) / 100;
    return {share * abilities + (1 - share) * attack, worst, std::max(worst, critical)};
}

namespace {

// How he wears an enemy down when he does the same again and again.
struct Pace {
    double damage = 0;  // each turn
    double elixirs = 0; // in the whole fight
};

// `otherwise` is what he does each turn without mana.
Pace pace_of(const Fighters& fighters, const Fighter& me, const Fighter& enemy, const Ability& ability,
             double otherwise, Random& random) {
    const Choice choice = choice_of(ability);
    const double damage = std::max(0.5, worth_of(fighters, me, choice, random).damage);
    const double needed = static_cast<double>(enemy->max_hp), price = static_cast<double>(ability.facts().cost);
    const double casts = needed / damage, turns = static_cast<double>(1 + charge_turns(me, choice));
    const double paid = price > 0 ? std::min(casts, static_cast<double>(me->mp) / price) : casts;
    const double unpaid = casts - paid;
    const double by_attacks = unpaid * damage / otherwise, elixirs = unpaid * price / ELIXIR;
    const bool drinks = enemy.is_boss() && unpaid * turns + elixirs < by_attacks; // each of them takes a turn
    const double all_turns = paid * turns + (drinks ? unpaid * turns + elixirs : by_attacks);
    return {needed / std::max(1.0, all_turns), drinks ? elixirs : 0};
}

} // namespace

Outlook outlook(const Player& player, const Monster& monster, int number) {
    Fighters fighters;
    const auto hero = std::make_shared<Player>(player);
    Monster dummy = monster;
    // Each trial copies both, and what they carry doesn't count: his stats have what he wears.
    hero->inventory = {};
    hero->gear = {};
    dummy.drops.clear();
    hero->hp = hero->max_hp;
    hero->mp = hero->max_mp;
    const Fighter* me = fighters.add(Fighter(hero, {.id = hero->id, .hp = hero->max_hp, .mp = hero->max_mp}));
    const Fighter* enemy = fighters.add(Fighter(std::move(dummy)));
    if (!me || !enemy) return {1e9, 1e9, 1e9};

    Random random(1);
    Pace best{std::max(0.5, worth_of(fighters, *me, {.type = ActionType::attack}, random).damage)};
    for (const auto* list : {&hero->magic, &hero->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (ability->facts().passive || ability->facts().cost > hero->mp) continue;
            const Pace pace = pace_of(fighters, *me, *enemy, *ability, best.damage, random);
            if (pace.damage > best.damage) best = pace;
        }
    }
    const double turns = std::ceil(static_cast<double>(monster.max_hp) / (best.damage * BOOSTED));
    // While he beats one after the other, fewer and fewer strike.
    const double blows = turns * number * (number + 1) / 2;
    const auto health = static_cast<double>(hero->max_hp);
    const double blow = threat_of(*enemy, *hero).usual;
    return {turns * number, blow, blows * blow / health, best.elixirs / BOOSTED};
}

} // namespace qm
