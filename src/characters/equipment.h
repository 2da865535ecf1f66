// Putting gear on and taking it off. Every item is in one place: in the inventory or worn. And `Player::stats` always
// holds what the worn gear gives, single pieces and complete sets.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "characters/player.h"
#include "characters/surroundings.h"

namespace qm {

struct GearChange {
    bool done;
    std::string text; // for the player: what was done, or why not
};

// Wears one piece of a stack; what it displaces returns to the inventory. What is only for show and can be drawn on the
// character goes to a vanity slot; gear that counts is worn where it does, and shows there as well.
GearChange equip_item(Player& player, std::size_t inventory_index, const PaperDoll* paper_doll = nullptr);
GearChange unequip_slot(Player& player, GearSlot slot);
// Where `equip_item` would put the item now; nothing when its slot is none.
std::optional<GearSlot> target_slot(const Player& player, const Item& item, const PaperDoll* paper_doll);
// Whether an item does more for the wearer than show: it has stats, or is a piece of a set.
bool counts_when_worn(const Item& item);
// Moves gear that counts out of the vanity slots, as far as nothing else is worn in its place. Says whether there was
// any: older characters wear some for show alone.
bool put_shown_gear_to_use(Player& player);

// The slot that a name from a menu or packet means: "armor" is the chest, "accessory" the first one, "cloak" the
// vanity cape.
std::optional<GearSlot> worn_slot_named(std::string_view name);

// The vanity slot in which an item can be drawn. `slot_hint` is where it would be worn otherwise.
std::optional<GearSlot> vanity_slot_with_art(const Player& wearer, const Item& item, std::string_view slot_hint,
                                             const PaperDoll& paper_doll);

// The bonuses of the sets of which enough pieces are worn, by set id. There is nothing for half a set.
std::map<std::string, Tally> complete_set_bonuses(const Gear& gear);
// All that the gear adds to the stats: each piece that counts, and the complete sets.
Tally gear_bonus(const Gear& gear);
// The stats of gear that raise a maximum, with the key that records and packets have for it.
inline constexpr auto MAXIMA_BY_STAT =
    std::to_array<std::pair<std::string_view, std::string_view>>({{"HP", "max_hp"}, {"MP", "max_mp"}});
// Drops the stats that were only there by some gear, and are 0 without it.
void drop_ended_bonuses(Tally& stats);
// Puts the right set bonuses into the stats, in place of those that are there.
void recompute_set_bonuses(Player& player);

} // namespace qm
