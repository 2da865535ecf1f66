#include "characters/actions.h"

#include "base/text.h"
#include "model/item_kinds.h"
#include "rules/field_spells.h"

namespace qm {
namespace {

// Whatever it achieves. Only a tome stays as long as there is nothing to give back.
bool is_used_up(const Player& player, const Item& item) {
    if (item.type == "skill_respec") return !player.skill_tree_ranks.empty();
    return has_consumable_type(item) || contains(lower(item.name), "berry");
}

} // namespace

ActionResult use_item(Player& player, std::size_t index, Actor* target) {
    if (index >= player.inventory.stacks.size()) {
        return ActionResult(player.name + " tried to use an invalid item.");
    }
    if (!target) target = &player;
    const Item item = player.inventory.stacks[index].item;
    const bool goes = is_used_up(player, item);
    ActionResult result = item.use(*target);
    if (goes) player.inventory.take_one(index);
    return result;
}

FieldCast cast_field_spell(Player& player, std::string_view name, Actor& target, Random& random) {
    if (std::string fault = fault_in_field_cast(player, name); !fault.empty()) return {false, std::move(fault)};
    return {true, known_spell(player, name)->use(player, &target, random).text};
}

} // namespace qm
