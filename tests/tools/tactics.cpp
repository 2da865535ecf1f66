#include "tools/tactics.h"

#include <algorithm>

#include "battle/action.h"
#include "battle/balance.h"
#include "tools/judgement.h"

namespace qm {
namespace {

constexpr double LOOKS_AHEAD = 2; // rounds

// What he has to weigh.
class Situation {
public:
    Situation(const Fighters& fighters, const Fighter& actor, Random& random)
        : fighters_(fighters), actor_(actor), random_(random), patient_(&actor) {
        const FighterList members = fighters.living_members();
        double luck = 0;
        for (const Fighter* enemy : fighters.living_enemies()) {
            const Threat threat = threat_of(*enemy, *actor);
            threat_ += threat.worst / static_cast<double>(members.size());
            // A fight with a boss is long enough for bad luck. Others aren't worth so many potions.
            luck = std::max(luck, enemy->is_boss() ? threat.critical - threat.worst : threat.worst / 4);
            enemy_hp_ += static_cast<double>((*enemy)->hp);
            with_boss_ |= enemy->is_boss();
            is_charged_ |= enemy->charge.has_value();
        }
        for (const Fighter* member : members) {
            if ((*member)->hp * (*patient_)->max_hp < (*patient_)->hp * (*member)->max_hp) patient_ = member;
        }
        attack_ = std::max(1.0, worth_of(fighters, actor, {.type = ActionType::attack}, random).damage);
        deadly_ = threat_ + luck;
        in_danger_ = static_cast<double>((*patient_)->hp) <= deadly_;
    }

    double weigh(const Choice& choice) const {
        const Fighter& target = *fighters_.find(choice.target_id);
        const Item* item = item_for(actor_, choice);
        if (item && !refusal(*item, *target).empty()) return -1;
        if (item && item->type == "revive") return 3 * threat_;
        if (item && item->type == "mana") return with_boss_ ? worth_of_mana(*item) : -1;
        const Worth gain = worth_of(fighters_, actor_, choice, random_);
        // What heals less than the next blow takes only puts off the end, unless that blow took two turns to come.
        const bool survives = is_charged_ && static_cast<double>(target->hp) + gain.healing > deadly_;
        const bool saves = in_danger_ && &target == patient_ && (survives || gain.healing > 0.7 * threat_);
        const double helps = (saves ? 6 * gain.healing : 0) + attack_ * std::max(0.0, gain.freed);
        if (item) return saves || gain.freed > 0 ? helps : -1;

        // Who charges can't drink before it is done.
        const auto charges = static_cast<double>(charge_turns(actor_, choice));
        if (charges > 0 && static_cast<double>(actor_->hp) <= deadly_ + charges * threat_) return -1;
        const Ability* ability = actor_.ability_for(choice);
        const double price = ability ? static_cast<double>(ability->facts().cost) * (with_boss_ ? 0.3 : 1.0) : 0;
        const double ends_it = gain.damage >= enemy_hp_ ? 1000 : 0;
        // What his own hit points are worth in those of the enemies: so much sooner it is over.
        const double rate = std::clamp(attack_ / std::max(1.0, threat_), 0.3, 2.0);
        return (gain.damage + gain.suffers + rate * (gain.spared + LOOKS_AHEAD * gain.ended)) / (1 + charges) +
               ends_it + helps - price;
    }

private:
    // For as many turns as it lasts he can do what he has no mana for now. One turn goes by with the drink.
    double worth_of_mana(const Item& item) const {
        if (2 * actor_->mp > actor_->max_mp) return -1;
        Fighters rested = fighters_;
        Fighter& me = *rested.find(actor_.id());
        me->mp = me->max_mp;
        double most = 0;
        for (const auto* list : {&me->magic, &me->skills}) {
            for (const AbilityPtr& ability : *list) {
                if (ability->facts().passive || ability->facts().cost <= actor_->mp) continue;
                const Choice choice = choice_of(*ability);
                const double damage = worth_of(rested, me, choice, random_).damage;
                const double uses = static_cast<double>(item.effect) / static_cast<double>(ability->facts().cost);
                most = std::max(most, damage * uses / (1 + uses * static_cast<double>(1 + charge_turns(me, choice))));
            }
        }
        return most;
    }

    const Fighters& fighters_;
    const Fighter& actor_;
    Random& random_;
    double attack_ = 1;   // the damage that he does for nothing
    double threat_ = 0;   // that a round may cost a member
    double deadly_ = 0;   // the same if luck is against him
    double enemy_hp_ = 0; // of all of them
    bool with_boss_ = false, is_charged_ = false;
    const Fighter* patient_; // the member who is worst off
    bool in_danger_ = false; // he may not live to see the next turn; who drinks sooner never gets to strike
};

std::vector<Choice> options(const Fighter& actor, bool with_abilities, bool has_bag) {
    std::vector<Choice> all{{.type = ActionType::attack, .target_group = "enemy"}};
    for (const auto* list : {&actor->magic, &actor->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (!with_abilities || ability->facts().passive || !refusal(*actor, *ability).empty()) continue;
            all.push_back(choice_of(*ability));
        }
    }
    if (!has_bag) return all;
    for (const StackedItem& stack : actor.player()->inventory.stacks) {
        if (!is_usable_in_battle(stack.item) || !refusal(stack.item).empty()) continue;
        all.push_back({.type = ActionType::item, .name = stack.item.name, .target_group = "ally"});
    }
    return all;
}

} // namespace

Choice best_choice(const Battle& battle, Random& random, bool with_abilities) {
    const Fighters& fighters = battle.fighters();
    const Fighter& actor = battle.menu()->actor();
    const Situation now(fighters, actor, random);
    Choice best;
    double most = -1e9;
    const bool has_bag = actor.id() == battle.local().id(); // nobody reaches into another one's
    for (Choice choice : options(actor, with_abilities, has_bag)) {
        for (const Fighter* target : candidates(fighters, actor, choice)) {
            choice.target_id = target->id();
            if (choice.type != ActionType::item) choice.boost = std::min(actor.boost_points, balance::MOST_BOOST);
            if (const double worth = now.weigh(choice); worth > most) most = worth, best = choice;
        }
    }
    return best;
}

} // namespace qm
