/*
 * Builds the copies that stand in a fight and keeps their numbers in range. A member or a monster
 * lies in one variant, and the dereference operators give the `Actor` within, so the other methods
 * needn't ask which it is. Both constructors end by bounding the values; later packets go through
 * `take`, which merges them into what is there.
 */
#include "battle/fighter.h"

#include <algorithm>

#include "base/numbers.h"
#include "battle/balance.h"

namespace qm {
namespace {

void limit(std::int64_t& value, std::int64_t least, std::int64_t most) { value = bound(value, least, most); }

// Everything about a fighter was said by some player's client.
void keep_within_bounds(Actor& actor) {
    // The maxima come before the points they limit. With 120 hp and a maximum of 100, the maximum
    // rises to 120 and no hp are lost, as long as `MOST_POINTS` allows it. The maximum is at least
    // 1 even for somebody with 0 hp.
    limit(actor.max_hp, std::max<std::int64_t>(1, std::min(actor.hp, balance::MOST_POINTS)), balance::MOST_POINTS);
    limit(actor.max_mp, std::max<std::int64_t>(0, std::min(actor.mp, balance::MOST_POINTS)), balance::MOST_POINTS);
    limit(actor.hp, 0, actor.max_hp);
    limit(actor.mp, 0, actor.max_mp);
    limit(actor.gold, 0, balance::MOST_POINTS);
    limit(actor.atk, 0, balance::MOST_COUNT);
    limit(actor.barriers.physical, 0, balance::MOST_COUNT);
    limit(actor.barriers.magic, 0, balance::MOST_COUNT);
    // Walks a copy, because the loop sets values in the original.
    for (const auto& [stat, value] : Tally(actor.stats)) {
        actor.stats.set(stat, bound(value, -balance::MOST_COUNT, balance::MOST_COUNT));
    }
}

} // namespace

// `player` must not be null: it is copied at once, and the pointer is kept for the bag, which the
// copy loses.
Fighter::Fighter(std::shared_ptr<const Player> player, const Vitals& vitals) : body_(*player), player_(player) {
    Player& copy = std::get<Player>(body_);
    copy.inventory = {}; // a fighter is copied for every action
    copy.hp = vitals.hp.value_or(copy.hp);
    copy.mp = vitals.mp.value_or(copy.mp);
    copy.max_hp = vitals.max_hp.value_or(copy.max_hp);
    copy.max_mp = vitals.max_mp.value_or(copy.max_mp);
    // Statuses in the packet replace the player's own altogether; without any, his own are
    // filtered.
    copy.statuses = vitals.statuses.empty() ? known_statuses(copy.statuses) : vitals.statuses;
    copy.statuses.set("sleep", 0);
    copy.statuses.set("stun", 0);
    copy.taunt_target_ids.clear();
    fill_barriers(copy);
    keep_within_bounds(copy);
}

Fighter::Fighter(Monster monster) : body_(std::move(monster)) { keep_within_bounds(**this); }

Actor& Fighter::operator*() {
    return std::visit([](Actor& actor) -> Actor& { return actor; }, body_);
}

const Actor& Fighter::operator*() const {
    return std::visit([](const Actor& actor) -> const Actor& { return actor; }, body_);
}

const Ability* Fighter::ability_for(const Choice& choice) const {
    if (choice.type != ActionType::spell && choice.type != ActionType::skill) return nullptr;
    // A monster's table may list a spell among his skills.
    for (const auto* list : {&(*this)->magic, &(*this)->skills}) {
        for (const AbilityPtr& ability : *list) {
            // The kind must match as well as the name, so a skill's choice never finds a spell of
            // the same name, whichever list holds it.
            const bool of_kind = ability->is_spell() == (choice.type == ActionType::spell);
            if (of_kind && ability->name() == choice.name && !ability->facts().passive) return ability.get();
        }
    }
    return nullptr;
}

void Fighter::take(const Vitals& vitals) {
    Actor& actor = **this;
    // The maxima grow first, so that new points are capped by the new ones. At 90 of 100 hp, a
    // packet with 130 hp and a maximum of 120 gives 120 of 120; a maximum of 80 would leave the
    // 100.
    actor.max_hp = std::max(actor.max_hp, vitals.max_hp.value_or(0));
    actor.max_mp = std::max(actor.max_mp, vitals.max_mp.value_or(0));
    actor.hp = std::min(vitals.hp.value_or(actor.hp), actor.max_hp);
    actor.mp = std::min(vitals.mp.value_or(actor.mp), actor.max_mp);
    // Only the statuses named here change; the others stay.
    for (const auto& [status, turns] : vitals.statuses) actor.statuses.set(status, turns);
}

void Fighter::gain_boost_point() {
    // Monsters gain none.
    if (const Player* member = std::get_if<Player>(&body_))
        boost_points = std::min(boost_points + 1, member->boost_max);
}

void fill_barriers(Player& player) {
    const auto points = [&](std::string_view stat) {
        // The division rounds down, but nobody starts below 1: if a barrier took 10 points, 25 DEF
        // would make 2 and 5 DEF still 1.
        return std::max<std::int64_t>(1, player.stats[stat] / balance::DEFENCE_PER_BARRIER);
    };
    player.barriers = {points("DEF"), points("DEF"), points("MDEF"), points("MDEF")};
}

} // namespace qm
