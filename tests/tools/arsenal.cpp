// What each ability does beside the attack that costs nothing, as a class grows: the hit points that a turn of it
// takes, for each that an attack takes. Charging counts as turns, and what is for all enemies meets as many as come
// together there. Above 1 it is worth its mana; below, only for what stands behind it. Who has just learned his first
// one wants to feel it, so that should do 1.6 and more at level 2.
//
//   build/tests/arsenal [CLASS]
#include <fmt/format.h>

#include "base/text.h"
#include "battle/action.h"
#include "characters/class_choice.h"
#include "characters/skill_points.h"
#include "rules/skilltree_catalog.h"
#include "rules/workup_ability.h"
#include "tools/judgement.h"
#include "tools/readiness.h"
#include "tools/sparring.h"

namespace qm {
namespace {

// Whom one meets at that level, and how many at once.
struct Meeting {
    std::int64_t level;
    const char* foe;
    int number;
};
constexpr Meeting MEETINGS[] = {
    {2, "Snake", 1}, {5, "Goblin", 3}, {10, "Poison Spider", 2}, {15, "Scorpion", 2}, {20, "Troll", 2}};
constexpr std::int64_t WOUNDS = 4; // on the target of what strikes once for each
constexpr int TRIALS = 20;

class Stage {
public:
    Stage(Sparring& ring, std::string_view jobclass, const Meeting& meeting) {
        const auto hero = std::make_shared<Player>(0, 0, "Ann");
        veteran(std::string(jobclass), meeting.level)(*hero);
        get_ready(*hero, ring.monster(meeting.foe));
        hero->inventory = {};
        mana_ = hero->max_mp;
        hero->mp = hero->max_mp = 1000;
        me_ = fighters_.add(Fighter(hero, {.hp = hero->max_hp, .mp = hero->mp}));
        for (int i = 0; i < meeting.number; ++i) {
            Monster monster = ring.monster(meeting.foe);
            monster.hp = monster.max_hp = 100'000;
            fighters_.add(Fighter(std::move(monster)));
        }
        me_ = fighters_.find("Ann");
        attack_ = damage_of({.type = ActionType::attack, .target_group = "enemy"});
    }

    double attack() const { return attack_; }
    std::int64_t mana() const { return mana_; }
    double against_attack(const AbilityPtr& ability, bool per_wound) {
        for (const Fighter* enemy : fighters_.living_enemies()) {
            (*fighters_.find(enemy->id()))->statuses.set("bleed_stacks", per_wound ? WOUNDS : 0);
        }
        (*me_)->magic = (*me_)->skills = {};
        (ability->is_spell() ? (*me_)->magic : (*me_)->skills).push_back(ability);
        const Choice choice = choice_of(*ability);
        return damage_of(choice) / static_cast<double>(1 + charge_turns(*me_, choice)) / attack_;
    }

private:
    double damage_of(const Choice& choice) {
        double sum = 0;
        for (int i = 0; i < TRIALS; ++i) sum += worth_of(fighters_, *me_, choice, random_).damage;
        return sum / TRIALS;
    }

    Fighters fighters_;
    Fighter* me_;
    Random random_{1};
    double attack_;
    std::int64_t mana_; // of somebody who has slept
};

std::string besides(const AbilityWording& does) {
    std::vector<std::string> all;
    for (const AppliedStatus& status : does.statuses) all.push_back(fmt::format("{} {}", status.name, status.duration));
    if (does.barrier_break.any()) all.emplace_back("breaks barriers");
    if (does.barrier_gain.any()) all.emplace_back("gives barriers");
    if (!does.cleansed.empty()) all.emplace_back("cleanses");
    return join(all, ", ");
}

void print_class(Sparring& ring, std::string_view jobclass) {
    std::vector<Stage> stages;
    for (const Meeting& meeting : MEETINGS) stages.emplace_back(ring, jobclass, meeting);
    fmt::print("\n{:<24}", jobclass);
    for (const Meeting& meeting : MEETINGS) fmt::print("{:>9}", fmt::format("level {}", meeting.level));
    fmt::print("\n{:<24}", "an attack takes");
    for (const Stage& stage : stages) fmt::print("{:>9.0f}", stage.attack());
    fmt::print("\n{:<24}", "mana");
    for (const Stage& stage : stages) fmt::print("{:>9}", stage.mana());
    fmt::print("\n");
    for (const AbilitySpec& spec : load_skilltree_catalog()->abilities) {
        if (spec.tree_owner != jobclass || spec.passive) continue;
        fmt::print("{:<19}{:>3}  ", spec.name, spec.resource_cost);
        const AbilityPtr ability = create_workup_ability(spec.name, 1, spec.section);
        for (Stage& stage : stages) {
            const double worth = stage.against_attack(ability, spec.wording.damage.per_bleed_stack);
            fmt::print("{:>9}", worth > 0 ? fmt::format("{:.2f}", worth) : "");
        }
        fmt::print("  {}{}\n", spec.target_group.starts_with("all") ? "all: " : "", besides(spec.wording));
    }
}

} // namespace
} // namespace qm

int main(int count, char** words) {
    qm::Sparring ring;
    for (const std::string_view jobclass : qm::OFFERED_CLASSES) {
        if (count < 2 || qm::equal_ignoring_case(words[1], jobclass)) qm::print_class(ring, jobclass);
    }
}
