#include "characters/trade.h"

#include <fmt/format.h>

#include <algorithm>

#include "model/item_catalogue.h"

namespace qm {
namespace {

// What a packet can carry exactly. Prices and quantities in a bag came from outside, and may be anything.
constexpr std::int64_t MOST_GOLD = std::int64_t{1} << 53;

std::int64_t worth_of(const Item& item, std::int64_t quantity) {
    const std::int64_t each = selling_price(item);
    return each > MOST_GOLD / quantity ? MOST_GOLD : each * quantity;
}

} // namespace

std::vector<Item> wares_in(const std::vector<std::string>& stock) {
    std::vector<Item> wares;
    for (const std::string& name : stock) {
        if (const Item* item = catalogue_item(name)) wares.push_back(*item);
    }
    return wares;
}

std::int64_t selling_price(const Item& item) { return std::max<std::int64_t>(0, item.price / 2); }

Trade buy(Player& player, const Item& item) {
    if (player.gold < item.price) return {false, "Not enough gold."};
    player.gold -= item.price;
    player.inventory.add(item);
    return {true, fmt::format("Bought {} for {}G", item.name, item.price)};
}

Trade sell(Player& player, std::string_view name, std::int64_t quantity, Sale sale) {
    std::vector<StackedItem>& stacks = player.inventory.stacks;
    const auto stack = std::ranges::find_if(stacks, [name](const StackedItem& one) { return one.item.name == name; });
    if (stack == stacks.end()) return {};

    const std::int64_t sold = bound<std::int64_t>(quantity, 1, stack->quantity), earned = worth_of(stack->item, sold);
    const std::string count = sale == Sale::counted ? fmt::format("{}x ", sold) : "";
    const Trade trade{true, fmt::format("Sold {}{} for {}G", count, name, earned)};
    player.gold = std::min(MOST_GOLD, player.gold + earned);
    stack->quantity -= sold;
    if (stack->quantity < 1) stacks.erase(stack);
    return trade;
}

Trade pay_for_haircut(Player& player, const HairStyles& styles, const std::string& style, Rgb colour) {
    constexpr std::int64_t COST = BARBER_HAIRCUT_COST_GIL;
    const bool new_style = !style.empty() && style != styles.canonical(player.look.hair_style);
    if (!new_style && player.look.hair_color == colour) return {false, "No changes selected."};
    if (player.gold < COST) return {false, fmt::format("Need {} gil. You have {}.", COST, player.gold)};
    player.gold -= COST;
    if (new_style) player.look.hair_style = style;
    player.look.hair_color = colour;
    return {true, fmt::format("Styled for {} gil.", COST)};
}

} // namespace qm
