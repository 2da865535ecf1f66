#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json.h"

namespace qm {

// So many pieces of one item at the auction house. They are in nobody's bag meanwhile.
struct Listing {
    std::string auction_id, seller_id;
    std::string item_id; // as the seller named it
    json::object item;
    std::int64_t quantity = 0;
    std::int64_t starting_bid = 0;
    std::optional<std::int64_t> buyout;
    double ends_at = 0; // seconds since 1970
    std::int64_t current_bid = 0;
    std::string current_bidder; // empty before the first bid

    // What an offer comes to: at least a tenth more than the last one, and at most the buyout.
    std::int64_t bid_for(std::int64_t offer) const;
    // What the seller gets of the price.
    std::int64_t payout() const;

    // In this form it travels and rests.
    json::object to_public_dict(std::string_view status = "active") const;
    // Nothing when it is no listing that could ever be settled.
    static std::optional<Listing> from_public_dict(const json::object& object);
};

} // namespace qm
