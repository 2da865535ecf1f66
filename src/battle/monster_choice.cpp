/*
 * Chooses a monster's action by sorting his usable abilities into healing and others. If one of
 * his side is hurt enough, chance may pick a healing spell for him; failing that, chance decides
 * between another ability and a plain attack, and one of the possible targets is drawn.
 */
#include "battle/monster_choice.h"

#include <algorithm>

#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/status_effects.h"

namespace qm {
namespace {

using Abilities = std::vector<const Ability*>;

// A spell for allies without damage counts as healing only by its name; other help, such as a
// buff, lands among the other abilities.
bool heals(const Ability& ability) {
    return ability.is_spell() && reach_of(ability.facts().target_group).side == Reach::Side::allies &&
           (ability.facts().damage != 0 || contains(lower(ability.name()), "heal"));
}

bool may_howl(const Fighter& monster, bool heard_howl) {
    return monster->howl_cooldown <= 0 && !monster->atk_buffed && !monster.is_reinforcement && !heard_howl;
}

// The one of a monster's side who is worst off, if he has lost enough to be healed.
const Fighter* patient(const Fighters& fighters, const Fighter& monster) {
    // Compares percentages, not points: 30 of 100 is worse off than 20 of 40. max_hp must not be
    // 0.
    const auto health = [](const Fighter* one) { return 100 * (*one)->hp / (*one)->max_hp; };
    // The list must not be empty, which holds as long as the monster himself lives.
    const Fighter* worst = std::ranges::min(fighters.within_reach(monster, Reach::Side::allies), {}, health);
    return health(worst) < balance::WORTH_HEALING ? worst : nullptr;
}

} // namespace

Choice choose_for_monster(const Fighters& fighters, const Fighter& monster, bool heard_howl, Random& random) {
    Abilities healing, others;
    for (const auto* list : {&monster->magic, &monster->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (ability->facts().passive || !refusal(*monster, *ability).empty()) continue;
            if (ability->name() == HOWL && !may_howl(monster, heard_howl)) continue;
            (heals(*ability) ? healing : others).push_back(ability.get());
        }
    }

    // Without a usable healing spell nobody is looked for.
    const Fighter* wounded = healing.empty() ? nullptr : patient(fighters, monster);
    // When chance says no, the turn isn't lost: the choice goes on below with the other abilities.
    if (wounded && happens(random, balance::MONSTER_HEALS)) {
        Choice choice = choice_of(*one_of(healing, random));
        choice.target_id = wounded->id();
        return choice;
    }
    const std::int64_t cunning = monster.is_boss() ? balance::BOSS_USES_ABILITY : balance::MONSTER_USES_ABILITY;
    Choice choice{.type = ActionType::attack};
    if (!others.empty() && happens(random, cunning)) choice = choice_of(*one_of(others, random));
    const FighterList targets = candidates(fighters, monster, choice);
    // Drawn after the action is settled, since who can be a target depends on it.
    if (!targets.empty()) choice.target_id = one_of(targets, random)->id();
    return choice;
}

} // namespace qm
