#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// So many pieces of one item at the auction house. They are in nobody's bag meanwhile.
struct Listing {
    // However long a seller wants.
    static constexpr std::chrono::seconds LONGEST = std::chrono::hours(24);

    std::string auction_id, seller_id;
    std::string address; // from which it was listed; nobody else hears of it
    json::object item;
    std::int64_t quantity = 0;
    std::int64_t starting_bid = 0;
    std::optional<std::int64_t> buyout;
    std::chrono::seconds duration = LONGEST;
    Tick ends{};
    std::int64_t current_bid = 0;
    std::string current_bidder; // empty before the first bid
    // Those who were outbid, the highest last, each with his last bid. A bid holds no gold back: when the highest
    // bidder has none at the end, the one before him buys.
    struct Bid {
        std::string bidder;
        std::int64_t amount = 0;
    };
    std::vector<Bid> outbid;

    // What is on offer is named by what its buyer gets.
    std::string item_id() const;
    // What an offer comes to: at least a tenth more than the last one, and at most the buyout.
    std::int64_t bid_for(std::int64_t offer) const;
    void take_bid(const std::string& bidder, std::int64_t amount);
    // Makes the bid before the highest one the highest; false when there is none.
    bool drop_highest_bid();
    // What the seller gets of the price.
    std::int64_t payout() const;

    // The form in which a listing travels.
    json::object to_public_dict(Moment now, std::string_view status = "active") const;
    // The form in which a listing rests, with those who were outbid. Nobody else hears of them.
    json::object to_stored_dict(Moment now) const;
    // Nothing when it is no listing that could ever be settled.
    static std::optional<Listing> from_stored_dict(const json::object& object, Moment now);
};

} // namespace qm
