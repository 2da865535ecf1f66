// What a choice means for the one who makes it, before anything is drawn: whether he may, at whom, and how soon. The
// menu, the monsters and the leader all ask here.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/random.h"
#include "battle/fighters.h"
#include "model/item.h"

namespace qm {

Choice choice_of(const Ability& ability);

// Whether an item can be used in a fight: neither gear nor materials can.
bool is_usable_in_battle(const Item& item);
// Why an item can't be used in a fight, for the log; empty when it can.
std::string out_of_place_in_battle(const Item& item);
// The item that a member's choice names: from the catalogue, else from his bag. nullptr when the item is of no use
// here.
const Item* item_for(const Fighter& actor, const Choice& choice);

// Why an ability or item can't be used, as a line for the player; empty when it can.
std::string refusal(const Actor& actor, const Ability& ability);
std::string refusal(const Item& item);
std::string refusal(const Item& item, const Actor& target);

// Those among whom a choice picks its target. For an item the fallen are among them.
FighterList candidates(const Fighters& fighters, const Fighter& actor, const Choice& choice);
// Those whom a choice meets. A target who has gone is replaced by a living one of his side.
FighterList targets_of(const Fighters& fighters, const Fighter& actor, const Choice& choice);

std::int64_t charge_turns(const Fighter& actor, const Choice& choice);

// Whom somebody charmed, confused or taunted attacks, whatever he would rather do. nullptr when he is free.
bool may_be_forced(const Actor& actor);
const Fighter* forced_target(const Fighters& fighters, const Fighter& actor, Random& random);

// Whether an attack or a skill fails to meet an opponent.
enum class Evasion { miss, dodge };
std::optional<Evasion> evasion(const Actor& actor, const Actor& target, Random& random);

// The chance to get away, in percent.
std::int64_t flee_chance(const Fighters& fighters, const Actor& runner);

template <class Thing>
const Thing& one_of(const std::vector<Thing>& things, Random& random) {
    return things[static_cast<std::size_t>(random.whole(0, std::ssize(things) - 1))];
}

} // namespace qm
