// What a character does with his gold in town. Each of these checks first, and then changes him wholly or not at all.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "characters/hair.h"
#include "characters/player.h"

namespace qm {

inline constexpr std::int64_t BED_COST_GIL = 25;             // for one night at the inn
inline constexpr std::int64_t BARBER_HAIRCUT_COST_GIL = 100; // for the style, the colour or both

struct Trade {
    bool done = false;
    std::string message; // for the player, either way
    bool operator==(const Trade&) const = default;
};

// What a keeper has on offer, in his own order.
std::vector<Item> wares_in(const std::vector<std::string>& stock);
// What any shop pays for a piece, which costs its price.
std::int64_t selling_price(const Item& item);

// Buys one piece.
Trade buy(Player& player, const Item& item);

// How a sale's message counts: a piece that was the only one goes without its "1x".
enum class Sale { single, counted };
// Sells so many from the stack of this name, or as many as it has, at the selling price. Nothing is said when he has
// none.
Trade sell(Player& player, std::string_view name, std::int64_t quantity, Sale sale);

Trade pay_for_haircut(Player& player, const HairStyles& styles, const std::string& style, Rgb colour);

} // namespace qm
