// What somebody of a class typically wears at a level: for each place the dearest piece that is made for him.
#pragma once

#include <array>
#include <string>

#include "base/text.h"
#include "characters/equipment.h"
#include "characters/player.h"
#include "model/item_catalogue.h"

namespace qm {

inline void put_on_outfit(Player& player) {
    // Nobody makes gear for beast masters.
    const std::string maker = player.jobclass == "Beast Master" ? "thief" : lower(player.jobclass);
    const std::string_view first_clothes =
        maker == "mage" || maker == "cleric" ? "Tattered Robes" : "Old Jacket"; // until there are better ones
    std::array<const Item*, GAMEPLAY_SLOT_COUNT> best{};
    for (const CatalogueEntry& entry : item_catalogue()) {
        const Item& item = *entry.item;
        const auto slot = counts_when_worn(item) ? target_slot(player, item, nullptr) : std::nullopt;
        if (item.type != "equipment" || !slot || item.level_req > player.level) continue;
        if (item.name != first_clothes && !item.has_tag(maker)) continue;
        const Item*& chosen = best[static_cast<std::size_t>(*slot)];
        if (!chosen || chosen->price < item.price) chosen = &item;
    }
    for (const Item* item : best) {
        if (!item) continue;
        player.inventory.add(*item);
        equip_item(player, player.inventory.stacks.size() - 1);
    }
}

} // namespace qm
