#include "characters/bag_order.h"

#include <algorithm>

#include "base/text.h"
#include "model/item_kinds.h"

namespace qm {
namespace {

int priority(const Item& item) {
    const std::string slot = lower(item.slot), type = lower(item.type);
    if (const std::optional<GearSlot> worn = gear_slot_named(slot)) return static_cast<int>(*worn);
    if (slot == "accessory") return 16;
    if (slot == "armor") return 17;
    if (type == "equipment") return 20;
    if (has_consumable_type(item)) return 60;
    return type == "material" || type == "crafting" ? 80 : 90;
}

} // namespace

void sort_inventory_by_slot(Inventory& inventory) {
    const auto key = [](const StackedItem& stack) { return std::pair(priority(stack.item), lower(stack.item.name)); };
    std::stable_sort(inventory.stacks.begin(), inventory.stacks.end(),
                     [&](const StackedItem& a, const StackedItem& b) { return key(a) < key(b); });
}

} // namespace qm
