#pragma once

#include <set>
#include <string>

#include "pilgrim/belongings.h"
#include "pilgrim/traveller.h"

namespace qm {

// Turns gold into beds, potions and better gear, and what he doesn't need into gold.
class Shopper {
public:
    Shopper(Body& body, Traveller& traveller, Belongings& belongings)
        : body_(body), traveller_(traveller), belongings_(belongings) {}

    asio::awaitable<void> sleep();
    // Sells to whoever is nearest.
    asio::awaitable<void> sell_loot();
    // The gear that helps him most against this monster, for all his gold but the reserve.
    asio::awaitable<void> buy_gear(Monster against, std::int64_t reserve);
    // Until he has so many, or no gold but the reserve.
    asio::awaitable<void> stock_up(std::string_view item, std::int64_t number, std::int64_t reserve);
    // What he needs for his work isn't loot.
    std::set<std::string> keeps{"Potion", "Elixir", "Phoenix Down"};

private:
    struct Offer {
        std::string keeper;
        const Item* item = nullptr;
    };
    Offer best_offer(const Monster& against, std::int64_t gold);
    bool is_loot(const Item& item) const;
    asio::awaitable<void> buy(std::string_view keeper, std::string_view item, std::int64_t number);
    asio::awaitable<void> leave();

    Body& body_;
    Traveller& traveller_;
    Belongings& belongings_;
};

} // namespace qm
