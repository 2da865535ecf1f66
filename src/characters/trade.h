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

// What a keeper has on offer, in his own order. What the customer has no level for yet comes last.
std::vector<Item> wares_for(const Player& customer, const std::vector<std::string>& stock);
// What a shop asks for a piece. A masterpiece costs several times what it is worth to anybody who sells it.
std::int64_t asking_price(const Item& item);
// What any shop pays for a piece.
std::int64_t selling_price(const Item& item);

// Buys one piece at the asking price.
Trade buy(Player& player, const Item& item);

// How a sale's message counts: a piece that was the only one goes without its "1x".
enum class Sale { single, counted };
// Sells so many from the stack of this name, or as many as it has, at the selling price. Nothing is said when he has
// none.
Trade sell(Player& player, std::string_view name, std::int64_t quantity, Sale sale);

Trade pay_for_haircut(Player& player, const HairStyles& styles, const std::string& style, Rgb colour);

} // namespace qm
