#include "panels/hud/quick_slots.h"

#include "model/item_kinds.h"
#include "rules/field_spells.h"

namespace qm {

std::vector<std::size_t> quick_items(const Player& player) {
    std::vector<std::size_t> places;
    const std::vector<StackedItem>& bag = player.inventory.stacks;
    for (std::size_t place = 0; place < bag.size() && places.size() < QUICK_SLOTS; ++place) {
        const Item& item = bag[place].item;
        // A slip of the finger must not cost him his skills, or what only the fallen need.
        if (item.type == "skill_respec" || item.type == "revive") continue;
        if (inv_category(item) == ItemCategory::consumables) places.push_back(place);
    }
    return places;
}

std::vector<AbilityPtr> quick_spells(const Player& player) {
    std::vector<AbilityPtr> spells;
    for (const AbilityPtr& spell : player.magic) {
        if (spells.size() < QUICK_SLOTS && spell_ok_outside(*spell)) spells.push_back(spell);
    }
    return spells;
}

} // namespace qm
