#include "characters/actions.h"

#include <fmt/format.h>

#include <algorithm>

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

ActionResult learn_skill(Player& player, AbilityPtr ability) {
    const std::string name = ability->name();
    const auto known = get_all_abilities(player);
    if (std::any_of(known.begin(), known.end(), [&](const AbilityPtr& other) { return other->name() == name; })) {
        return ActionResult(fmt::format("{} already knows {}!", player.name, name));
    }
    const bool spell = ability->is_spell();
    (spell ? player.magic : player.skills).push_back(std::move(ability));
    return ActionResult(fmt::format("{} learned the {} {}!", player.name, spell ? "spell" : "skill", name));
}

ActionResult use_skill(Player& player, std::string_view name, Actor* target, Random& random) {
    for (const AbilityPtr& skill : player.skills) {
        if (skill->name() == name) return skill->use(player, target, random);
    }
    return ActionResult(fmt::format("{} doesn't know the skill {}!", player.name, name));
}

ActionResult cast_spell(Player& player, std::size_t index, Actor* target, Random& random) {
    if (index >= player.magic.size()) return ActionResult(player.name + " tried to cast an invalid spell.");
    const AbilityPtr& spell = player.magic[index];
    if (player.mp < spell->facts().cost) return ActionResult(player.name + " doesn't have enough MP!");
    return spell->use(player, target, random);
}

FieldCast cast_field_spell(Player& player, std::string_view name, Actor& target, Random& random) {
    if (std::string fault = fault_in_field_cast(player, name); !fault.empty()) return {false, std::move(fault)};
    const auto spell = std::find(player.magic.begin(), player.magic.end(), known_spell(player, name));
    return {true, cast_spell(player, static_cast<std::size_t>(spell - player.magic.begin()), &target, random).text};
}

std::vector<AbilityPtr> get_all_abilities(const Player& player) {
    std::vector<AbilityPtr> abilities = player.magic;
    abilities.insert(abilities.end(), player.skills.begin(), player.skills.end());
    return abilities;
}

} // namespace qm
