/*
 * Forecasts fights from numbers alone. Single choices are played out on a set of fighters and
 * averaged, and an enemy's blows are worked out from its stats and abilities. The forecast of a
 * whole fight joins the two: it puts a fully rested copy of the player opposite one monster, takes
 * the damage he can keep up from the first and what he suffers from the second, and then scales
 * both to the number of monsters.
 */
#include "pilgrim/judgement.h"

#include <algorithm>
#include <cmath>

#include "battle/action.h"
#include "battle/balance.h"
#include "battle/outcome.h"

namespace qm {
namespace {

constexpr int SAMPLES = 3; // of a choice that depends on chance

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
            // A loss counts as damage on an enemy and against the healing on a member: one who
            // goes from 40 to 70 hit points has lost -30, which adds 30 to the healing.
            const auto lost = static_cast<double>((*before)->hp - later->hp);
            if (before->is_member()) {
                sum.healing -= lost;
                continue;
            }
            sum.damage += lost;
            // The dead give damage but no hindrance, as turns taken from them are worth nothing.
            if (!later->is_alive()) continue;
            for (const auto& [status, turns] : later->statuses) {
                if (costs_a_turn(status)) sum.hindrance += static_cast<double>(turns - (*before)->statuses[status]);
            }
        }
    }
    return {sum.damage / SAMPLES, sum.healing / SAMPLES, sum.hindrance / SAMPLES};
}

// With STR 20, LCK 10 and DEF 30 the plain attack is 1.1 * 25 - 10 = 17.5. It never falls below 1,
// however high the defence.
Threat threat_of(const Fighter& enemy, const Actor& target) {
    const auto strength = static_cast<double>(enemy->stats.get("STR", enemy->atk));
    const double crits = 1 + static_cast<double>(enemy->stats["LCK"]) / 100;
    const double attack = std::max(1.0, crits * (5 + strength) - static_cast<double>(target.stats["DEF"]) / 3);
    double worst = attack, abilities = 0;
    for (const auto* list : {&enemy->magic, &enemy->skills}) {
        for (const AbilityPtr& ability : *list) {
            const double spell = static_cast<double>(ability->facts().damage + enemy->stats["INT"] / 3);
            // An ability without damage of its own is reckoned as a plain attack.
            const double blow = ability->facts().damage > 0 ? spell : attack;
            worst = std::max(worst, blow);
            abilities += blow / static_cast<double>(enemy->magic.size() + enemy->skills.size());
        }
    }
    if (abilities == 0) return {worst, attack};
    const double share =
        static_cast<double>(enemy.is_boss() ? balance::BOSS_USES_ABILITY : balance::MONSTER_USES_ABILITY) / 100;
    return {worst, share * abilities + (1 - share) * attack};
}

// Works on a copy, so the player himself keeps his wounds.
Outlook outlook(const Player& player, const Monster& monster, int number) {
    Fighters fighters;
    const auto hero = std::make_shared<Player>(player);
    hero->hp = hero->max_hp;
    hero->mp = hero->max_mp;
    const Fighter* me = fighters.add(Fighter(hero, {.id = hero->id, .hp = hero->max_hp, .mp = hero->max_mp}));
    const Fighter* enemy = fighters.add(Fighter(monster));
    // Figures this high make a fight that can't be set up look hopeless.
    if (!me || !enemy) return {1e9, 1e9, 1e9};

    // The best that he can do again and again.
    Random random(1);
    const double needed = static_cast<double>(monster.max_hp);
    double best = std::max(0.5, worth_of(fighters, *me, {.type = ActionType::attack}, random).damage);
    for (const auto* list : {&hero->magic, &hero->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (ability->facts().passive || ability->facts().cost > hero->mp) continue;
            const Choice choice = choice_of(*ability);
            const double damage =
                worth_of(fighters, *me, choice, random).damage / static_cast<double>(1 + charge_turns(*me, choice));
            const double uses = ability->facts().cost > 0
                                    ? static_cast<double>(hero->mp) / static_cast<double>(ability->facts().cost)
                                    : 1000;
            // What the mana doesn't reach for is done with plain attacks.
            const double by_ability = std::min(needed, uses * damage);
            // With 100 needed, 10 by plain attack and mana for 2 uses of 30, the ability does 60
            // in 2 turns and the rest takes 4 more. That is 100 / 6, or about 16.7 a turn.
            const double turns = std::max(1.0, by_ability / std::max(0.5, damage)) + (needed - by_ability) / best;
            best = std::max(best, needed / turns);
        }
    }
    best *= 1.3; // with a boost every turn, less what misses
    const double turns = std::ceil(needed / best);
    // While he beats one after the other, fewer and fewer strike.
    const double blows = turns * number * (number + 1) / 2;
    const auto health = static_cast<double>(hero->max_hp);
    const double blow = threat_of(*enemy, *hero).usual;
    return {turns * number, blow, blows * blow / health};
}

} // namespace qm
