#include "characters/actions.h"

#include "base/text.h"
#include "model/item_kinds.h"
#include "rules/field_spells.h"

namespace qm {
namespace {

bool is_used_up(const Item& item) { return has_consumable_type(item) || contains(lower(item.name), "berry"); }

} // namespace

ActionResult use_item(Player& player, std::size_t index, Actor* target) {
    if (index >= player.inventory.stacks.size()) {
        return ActionResult(player.name + " tried to use an invalid item.");
    }
    const Item item = player.inventory.stacks[index].item;
    ActionResult result = item.use(target ? *target : player);
    if (is_used_up(item)) player.inventory.take_one(index);
    return result;
}

FieldCast cast_field_spell(Player& player, std::string_view name, Actor& target, Random& random) {
    if (std::string fault = fault_in_field_cast(player, name); !fault.empty()) return {false, std::move(fault)};
    return {true, known_spell(player, name)->use(player, &target, random).text};
}

} // namespace qm
