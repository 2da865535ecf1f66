// What a character does with what he has, outside a fight: using items and casting.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "characters/player.h"
#include "characters/surroundings.h"

namespace qm {

// Uses one piece of a stack on the target, or on the player himself. Food, potions and the like are used up by it.
ActionResult use_item(Player& player, std::size_t inventory_index, Actor* target = nullptr);

// What came of casting a spell outside a fight. Only some may be cast there.
struct FieldCast {
    bool cast = false; // when it wasn't, nobody has changed
    std::string text;
};
FieldCast cast_field_spell(Player& player, std::string_view name, Actor& target, Random& random);

} // namespace qm
