// What kind of thing an item is to the player who sorts his bag. Old items say little about themselves, so their names
// count too.
#pragma once

#include "model/item.h"

namespace qm {

// The tabs of the bag. What fits no other one shows under `all` alone.
enum class ItemCategory { all, equipment, consumables, crafting };
ItemCategory inv_category(const Item& item);

// An item may be equippable, consumable and a material at once, or none of them.
bool is_equippable(const Item& item);
bool is_consumable_item(const Item& item);
bool is_crafting_material_item(const Item& item);

// How the picture of an item is called among those of the menu: "Arcane Ring" gives "arcane_ring_icon". A name without
// letters or digits gives nothing.
std::string item_name_icon_key(std::string_view name);

// Whether an item's type alone makes it consumable: food, potions and the like.
bool has_consumable_type(const Item& item);

} // namespace qm
