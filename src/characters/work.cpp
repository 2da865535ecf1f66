#include "characters/work.h"

#include <fmt/format.h>

#include <algorithm>

namespace qm {
namespace {

bool has_tool(const Player& player, const Practice& practice) {
    for (std::size_t slot = 0; slot < GAMEPLAY_SLOT_COUNT; ++slot) {
        const std::optional<Item>& worn = player.gear[static_cast<GearSlot>(slot)];
        if (worn && practice.is_tool(*worn)) return true;
    }
    const std::vector<StackedItem>& stacks = player.inventory.stacks;
    return std::any_of(stacks.begin(), stacks.end(), [&](const auto& stack) { return practice.is_tool(stack.item); });
}

// Grants the experience, and says so: "+18 XP (lvl 4 +1)".
std::string learn(Player& player, std::string_view skill, std::int64_t xp) {
    const XpGain gain = add_xp(player.professions, skill, xp);
    return fmt::format("+{} XP (lvl {}{})", xp, gain.level, gain.rose ? " +1" : "");
}

} // namespace

std::int64_t profession_level(const Player& player, std::string_view skill) {
    const auto known = player.professions.find(skill);
    return known == player.professions.end() ? 1 : known->second.level;
}

std::string tool_refusal(const Player& player, const Practice& practice) {
    if (practice.tool.label.empty() || has_tool(player, practice)) return {};
    return fmt::format("{} requires a {}.", practice.name, practice.tool.label);
}

std::string level_refusal(const Player& player, std::string_view skill, std::int64_t least_level) {
    if (profession_level(player, skill) >= least_level) return {};
    return fmt::format("{} requires {}.", skill, format_min_level(least_level));
}

Gathered gather(Player& player, const Yield& yield, bool succeeded) {
    if (succeeded) {
        player.inventory.add(profession_reward_item(yield.item, yield.rarity));
        const auto stack = std::ranges::find_if(player.inventory.stacks,
                                                [&](const StackedItem& one) { return one.item.name == yield.item; });
        return {fmt::format("{} {}", yield.skill, learn(player, yield.skill, yield.xp)),
                fmt::format("{} x{}", yield.item, stack->quantity)};
    }
    if (yield.xp_of_failure() == 0) return {fmt::format("{} failed.", yield.skill), {}};
    return {fmt::format("{} failed. {}", yield.skill, learn(player, yield.skill, yield.xp_of_failure())), {}};
}

Crafted craft(Player& player, std::string_view skill, const Recipe& recipe) {
    const std::string too_low = level_refusal(player, skill, level_range_of(recipe).low);
    if (!too_low.empty()) return {false, too_low};
    if (!has_materials(player.inventory.stacks, recipe)) return {false, "Missing materials."};

    consume_materials(player.inventory.stacks, recipe);
    player.inventory.add(profession_reward_item(recipe.item, recipe.rarity));
    for (const auto& [name, quantity] : recipe.byproducts) {
        player.inventory.add(profession_reward_item(name, "common"), std::max<std::int64_t>(1, quantity));
    }
    return {true, fmt::format("Crafted {} {}", recipe.item, learn(player, skill, recipe.xp))};
}

} // namespace qm
