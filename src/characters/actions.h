// What a character does with what he has, outside and inside a fight: using items and casting.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "characters/player.h"
#include "characters/surroundings.h"

namespace qm {

// Uses one piece of a stack on the target, or on the player himself. Food, potions and the like are used up, whether
// they helped or not.
ActionResult use_item(Player& player, std::size_t inventory_index, Actor* target = nullptr);

ActionResult learn_skill(Player& player, AbilityPtr ability);
ActionResult use_skill(Player& player, std::string_view name, Actor* target, Random& random);
// `index` is the spell's place in `magic`.
ActionResult cast_spell(Player& player, std::size_t index, Actor* target, Random& random);
// The same by name and outside a fight, where only some spells may be cast.
struct FieldCast {
    bool cast = false; // when it wasn't, nobody has changed
    std::string text;
};
FieldCast cast_field_spell(Player& player, std::string_view name, Actor& target, Random& random);
// Spells first.
std::vector<AbilityPtr> get_all_abilities(const Player& player);

} // namespace qm
