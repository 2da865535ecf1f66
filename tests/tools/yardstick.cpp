/*
 * Rates an ability by playing its turn many times in a fight that the constructor sets up once.
 * Each measurement first makes the ability the hero's only one through take_up(), then averages
 * the damage or keeps the highest. All of them share the fighters and one random sequence with a
 * fixed seed, so the results repeat only if the calls come in the same order.
 */
#include "tools/yardstick.h"

#include "battle/action.h"
#include "battle/balance.h"
#include "battle/outcome.h"
#include "characters/skill_points.h"
#include "rules/workup_ability.h"
#include "tools/judgement.h"
#include "tools/readiness.h"

namespace qm {
namespace {

constexpr std::int64_t WOUNDS = 2;
constexpr int TRIALS = 20;

} // namespace

Yardstick::Yardstick(Sparring& ring, std::string_view jobclass, const Meeting& meeting) {
    const auto hero = std::make_shared<Player>(0, 0, "Ann");
    veteran(std::string(jobclass), meeting.level)(*hero);
    get_ready(*hero, ring.monster(meeting.foe));
    hero->inventory = {};
    // Has to be read before the next line, or mana() would report the 1000 given for measuring.
    mana_ = hero->max_mp;
    hero->mp = hero->max_mp = 1000;
    fighters_.add(Fighter(hero, {.hp = hero->max_hp, .mp = hero->mp}));
    for (int i = 0; i < meeting.number; ++i) {
        Monster monster = ring.monster(meeting.foe);
        monster.hp = monster.max_hp = 100'000;
        fighters_.add(Fighter(std::move(monster)));
    }
    me_ = fighters_.find("Ann");
    // Comes last because it needs me_ and the enemies, and measure() divides by it.
    attack_ = damage_of({.type = ActionType::attack, .target_group = "enemy"});
}

// With 60 damage, one turn of charging and an attack of 20, this gives 60 / 2 / 20 = 1.5.
double Yardstick::measure(const AbilitySpec& spec) {
    const Choice choice = take_up(spec);
    return damage_of(choice) / static_cast<double>(1 + charge_turns(*me_, choice)) / attack_;
}

std::int64_t Yardstick::hardest_blow(const AbilitySpec& spec) {
    Choice choice = take_up(spec);
    choice.boost = me_->boost_points = balance::MOST_BOOST;
    std::int64_t hardest = 0;
    for (int i = 0; i < 3 * TRIALS; ++i) {
        for (const Report& report : work_out(fighters_, *me_, choice, random_).reports) {
            // Keeps the highest single report of 60 turns, not the sum of a turn.
            hardest = std::max(hardest, report.damage);
        }
    }
    // Without this, a later measure() would start with boost points left over.
    me_->boost_points = 0;
    return hardest;
}

std::int64_t Yardstick::price_of(const AbilitySpec& spec) const { return points_for(*me_->player(), spec.name); }

// From now on it is all that he can do.
Choice Yardstick::take_up(const AbilitySpec& spec) {
    const AbilityPtr ability = create_workup_ability(spec.name, 1, spec.section);
    for (const Fighter* enemy : fighters_.living_enemies()) {
        (*fighters_.find(enemy->id()))->statuses.set("bleed_stacks", spec.wording.damage.per_bleed_stack ? WOUNDS : 0);
    }
    (*me_)->magic = (*me_)->skills = {};
    (ability->is_spell() ? (*me_)->magic : (*me_)->skills).push_back(ability);
    return choice_of(*ability);
}

double Yardstick::damage_of(const Choice& choice) {
    double sum = 0;
    for (int i = 0; i < TRIALS; ++i) sum += worth_of(fighters_, *me_, choice, random_).damage;
    return sum / TRIALS;
}

} // namespace qm
