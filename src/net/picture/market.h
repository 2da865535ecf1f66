#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "model/item.h"

namespace qm {

// One listing as bidders see it. Its names are short enough to be shown.
struct AuctionRow {
    static constexpr std::size_t LONGEST_NAME = 48;

    std::string auction_id, item_id;
    std::int64_t quantity = 1, starting_bid = 1;
    std::optional<std::int64_t> buyout;
    std::int64_t current_bid = 0; // 0 before the first bid
    std::string current_bidder;
    double ends_at = 0; // seconds since 1970
    std::string rarity; // the listing's own, else its item's
    Item item;          // as it was sent, else the catalogue's, else a plain piece of armour of that name

    std::int64_t least_bid() const { return std::max(starting_bid, current_bid + 1); }
};

// The auction house. Whoever has asked for its listings once hears of each that changes.
struct Market {
    std::vector<AuctionRow> listings; // in the server's order
    std::string message;              // how the last action ended

    void read_snapshot(const json::object& packet);
    void read_change(const json::object& listing);
};

} // namespace qm
