/*
 * Holds the rules of one auction: the next bid, falling back to an earlier one, the seller's
 * share, and the way to JSON and back. `current_bid` and `current_bidder` are the highest bid,
 * while `outbid` keeps the beaten ones, the latest at the back. Callers ask `bid_for` for the
 * amount before `take_bid`, which takes what it is given. End times are ticks in memory and
 * wall-clock seconds in JSON, so conversions need the current `Moment`.
 */
#include "server/realm/listing.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text_or_null.h"
#include "characters/stored_bag.h"

namespace qm {
namespace {

constexpr double LEAST_RAISE = 1.1;
constexpr std::int64_t FEE_IS_ONE_IN = 50;

} // namespace

std::string Listing::item_id() const { return id_of_item(item); }

std::int64_t Listing::bid_for(std::int64_t offer) const {
    // In reals, as the clients count: after 100 comes 111.
    const auto base = static_cast<double>(current_bid > 0 ? current_bid : starting_bid);
    // Too low an offer is raised to the least that is allowed, and the buyout caps the result.
    // With a current bid of 55 the least is 61; a buyout of 60 makes it 60, even for an offer of
    // 500. The first bid, too, must be a tenth above the starting one.
    const std::int64_t bid = std::max({offer, starting_bid, static_cast<std::int64_t>(std::ceil(base * LEAST_RAISE))});
    return std::min(bid, buyout.value_or(bid));
}

void Listing::take_bid(const std::string& bidder, std::int64_t amount) {
    // The beaten bid is stored before the bidder's old entries are erased, so that somebody who
    // raises his own bid leaves none behind. After A 100, B 120 and A 140, only B's 120 is in
    // `outbid`.
    if (!current_bidder.empty()) outbid.push_back({current_bidder, current_bid});
    // One entry for each bidder, and nobody loses his to those who bid what they don't have. Since each bid is a tenth
    // higher, a few hundred reach the largest number that there is.
    std::erase_if(outbid, [&](const Bid& earlier) { return earlier.bidder == bidder; });
    current_bidder = bidder;
    current_bid = amount;
}

bool Listing::drop_highest_bid() {
    // With nothing to fall back on the highest bid stays in place, and the caller has to deal with
    // it.
    if (outbid.empty()) return false;
    current_bidder = std::move(outbid.back().bidder);
    current_bid = outbid.back().amount;
    outbid.pop_back();
    return true;
}

// The fee is rounded down in the seller's favour: of 149 he gets 147, and below 50 he pays
// nothing.
std::int64_t Listing::payout() const { return current_bid - current_bid / FEE_IS_ONE_IN; }

json::object Listing::to_public_dict(Moment now, std::string_view status) const {
    return {{"auction_id", auction_id},
            {"item_id", item_id()},
            {"quantity", quantity},
            {"starting_bid", starting_bid},
            {"buyout", buyout ? json::value(*buyout) : json::value()},
            {"current_bid", current_bid},
            {"current_bidder", text_or_null(current_bidder)},
            {"ends_at", static_cast<double>(now.ms_at(ends)) / 1'000},
            {"status", status},
            {"seller_id", seller_id},
            {"rarity", text_or_null(text_or(item, "rarity", ""))},
            {"item_payload", item}};
}

json::object Listing::to_stored_dict(Moment now) const {
    // Builds on the public form, so a field added there is stored too. The address and the beaten
    // bids are added only here, which keeps them out of what `to_public_dict` gives.
    json::object stored = to_public_dict(now);
    stored["duration_sec"] = duration.count();
    stored["address"] = address;
    if (outbid.empty()) return stored;
    json::array& bids = stored["outbid"].emplace_array();
    for (const Bid& bid : outbid) bids.push_back({{"bidder", bid.bidder}, {"amount", bid.amount}});
    return stored;
}

std::optional<Listing> Listing::from_stored_dict(const json::object& object, Moment now) {
    Listing listing;
    listing.auction_id = text_or(object, "auction_id", "");
    listing.seller_id = text_or(object, "seller_id", "");
    if (const json::object* item = find_object(object, "item_payload")) listing.item = *item;
    // An entry without a usable item is rebuilt from its id alone.
    if (listing.item_id().empty()) listing.item = item_or_stub(text_or(object, "item_id", ""));
    listing.quantity = int_or(object, "quantity", 0);
    listing.starting_bid = int_or(object, "starting_bid", 0);
    if (find(object, "buyout")) listing.buyout = int_or(object, "buyout", 0);
    listing.address = text_or(object, "address", "");
    using Seconds = std::chrono::duration<double>;
    const std::int64_t duration = int_or(object, "duration_sec", LONGEST.count());
    listing.duration = std::chrono::seconds(bound<std::int64_t>(duration, 0, LONGEST.count()));
    // The wall clock may have been wrong then, or be so now.
    const Seconds left = bound<Seconds>(Seconds(real_or(object, "ends_at", 0) - now.seconds()), 0s, listing.duration);
    listing.ends = now.tick + std::chrono::duration_cast<Tick::duration>(left);
    listing.current_bid = int_or(object, "current_bid", 0);
    listing.current_bidder = text_or(object, "current_bidder", "");
    if (const json::array* bids = find_array(object, "outbid")) {
        for (const json::value& entry : *bids) {
            if (!entry.is_object()) return std::nullopt;
            listing.outbid.push_back(
                {text_or(entry.get_object(), "bidder", ""), int_or(entry.get_object(), "amount", 0)});
        }
    }

    const bool named = !listing.auction_id.empty() && !listing.seller_id.empty() && !listing.item_id().empty();
    const bool priced = listing.starting_bid > 0 && listing.buyout.value_or(INT64_MAX) >= listing.starting_bid &&
                        (listing.current_bid > 0) != listing.current_bidder.empty() &&
                        std::all_of(listing.outbid.begin(), listing.outbid.end(),
                                    [](const Bid& bid) { return bid.amount > 0 && !bid.bidder.empty(); });
    // One bad beaten bid is enough to refuse the whole listing.
    if (!named || !priced || listing.quantity <= 0) return std::nullopt;
    return listing;
}

} // namespace qm
