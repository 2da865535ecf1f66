#include "server/handlers/auctions.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "base/numbers.h"
#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "server/game/numbered_change.h"
#include "server/handlers/request.h"
#include "server/handlers/settlement.h"
#include "server/handlers/trade_news.h"

namespace qm {
namespace {

constexpr std::int64_t SHORTEST_S = 30, USUAL_S = 600;
constexpr std::size_t AUCTION_ID_DIGITS = 12;
constexpr std::ptrdiff_t MOST_LISTINGS = 20; // of one player

struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The asker may have gone by the time that a buyout is decided.
template <class Deed>
void answering_refusals(GameServer& server, SessionId asker, Deed deed) {
    try {
        deed();
    } catch (const Refusal& refusal) {
        Session* session = server.sessions.find(asker);
        if (session) server.outbox.send(*session, json::object{{"type", "auction_error"}, {"message", refusal.what()}});
    }
}

// His client asks for the listings then.
void tell_success(GameServer& server, SessionId asker, json::object listing) {
    Session* session = server.sessions.find(asker);
    if (!session) return;
    server.outbox.send(*session,
                       json::object{{"type", "auction_result"}, {"status", "ok"}, {"auction", std::move(listing)}});
}

std::optional<std::int64_t> number_in(const json::object& packet, std::string_view key) {
    const json::value* value = find(packet, key);
    if (!value) return std::nullopt;
    if (const auto number = as_int(*value)) return number;
    throw Refusal(fmt::format("{} must be a number", key));
}

// ---- Listing --------------------------------------------------------------------------------------------------------

// What is sold is what lies in his bag, as the game knows it and not as he does: whoever buys wears it in good faith.
json::object item_on_offer(const PlayerRecord& seller, std::string_view item_id, std::int64_t quantity) {
    const json::array* bag = find_array(seller.fields(), "inventory");
    const auto found = bag ? item_in_bag(*bag, item_id) : std::nullopt;
    const Item* item = found ? find_item(id_of_item(*found)) : nullptr;
    if (found && !item) throw Refusal("That isn't in the auction house's catalogue.");
    if (!item || count_in_bag(*bag, item->name) < quantity) throw Refusal("Not enough quantity to list");
    return item->to_dict();
}

Listing read_listing(const Request& request) {
    const json::object& packet = request.packet;
    Listing listing;
    listing.seller_id = request.id();
    listing.address = request.session.ip;
    listing.quantity = number_in(packet, "quantity").value_or(0);
    listing.starting_bid = number_in(packet, "starting_bid").value_or(0);
    listing.buyout = number_in(packet, "buyout");
    const std::int64_t duration = number_in(packet, "duration_sec").value_or(USUAL_S);
    listing.duration = std::chrono::seconds(bound(duration, SHORTEST_S, Listing::LONGEST.count()));
    listing.ends = request.now.tick + listing.duration;

    if (listing.quantity <= 0) throw Refusal("quantity must be > 0");
    listing.item = item_on_offer(request.player, text_or(packet, "item_id", ""), listing.quantity);
    if (listing.starting_bid <= 0) throw Refusal("starting_bid must be > 0");
    if (listing.buyout && *listing.buyout < listing.starting_bid) throw Refusal("buyout must be >= starting_bid");
    do {
        listing.auction_id = new_uuid().substr(0, AUCTION_ID_DIGITS);
    } while (request.server.auctions.find(listing.auction_id));
    if (request.server.auctions.listings_of(request.id()) >= MOST_LISTINGS) {
        throw Refusal(fmt::format("You have {} listings already.", MOST_LISTINGS));
    }
    if (!request.server.auctions.has_room_for(listing)) throw Refusal("The auction house has no room for that.");
    return listing;
}

void list_item(const Request& request) {
    GameServer& server = request.server;
    const Listing listing = read_listing(request);
    server.files.together([&] {
        apply_change(server, request.player, {.items = {{listing.item, -listing.quantity}}});
        server.store.save(request.player, request.now.tick);
        server.auctions.keep(listing);
    });
    show_change(server, listing, "active", request.now);
    announce_listing(server, request.player, listing, request.now);
    tell_success(server, request.session.id, listing.to_public_dict(request.now));
}

// ---- Bidding --------------------------------------------------------------------------------------------------------

struct Bid {
    SessionId asker;
    std::string auction_id;
    std::int64_t offer = 0;
    // The highest bid as his screen showed it. What he offers is raised to the least that counts, and nobody shall bind
    // himself to more than he has read.
    std::optional<std::int64_t> highest_seen;
    Moment now;
};

// The listing as it would be after the bid.
Listing with_bid(const AuctionHouse& house, const Bid& bid, const PlayerRecord& bidder) {
    const auto must_have = [&](std::int64_t gold) {
        if (gold > bidder.whole("gold")) throw Refusal("Not enough gil for that bid.");
    };
    must_have(bid.offer);
    if (bid.offer <= 0) throw Refusal("bid must be > 0");
    const Listing* found = house.find(bid.auction_id);
    if (!found) throw Refusal("'auction not found'");
    if (!house.is_active(bid.auction_id)) throw Refusal("auction is not active");
    if (found->ends <= bid.now.tick) throw Refusal("auction already ended");
    if (found->current_bidder == bidder.name()) throw Refusal("you are already the highest bidder");
    if (bid.highest_seen.value_or(found->current_bid) != found->current_bid) {
        throw Refusal(fmt::format("The highest bid is {} gil by now.", found->current_bid));
    }

    Listing listing = *found;
    listing.take_bid(bidder.name(), found->bid_for(bid.offer));
    must_have(listing.current_bid);
    if (!has_room_for(bidder, listing)) throw Refusal("Your bag is too full for that.");
    return listing;
}

// While the seller's record was fetched, somebody else may have been quicker.
void buy_out(GameServer& server, const Bid& bid, Fetched seller, Fetched buyer) {
    if (!seller.record || !buyer.record) throw Refusal("That listing can't be bought right now.");
    const Listing listing = with_bid(server.auctions, bid, *buyer.record);
    sell(server, listing, *seller.record, *buyer.record, HowSold::buyout, bid.now);
    show_change(server, listing, "sold", bid.now);
    tell_success(server, bid.asker, listing.to_public_dict(bid.now, "sold"));
}

void place_bid(const Request& request) {
    GameServer& server = request.server;
    const std::int64_t offer = number_in(request.packet, "amount").value_or(0);
    const Bid bid{request.session.id, text_or(request.packet, "auction_id", ""), offer,
                  number_in(request.packet, "current_bid"), request.now};
    const Listing listing = with_bid(server.auctions, bid, request.player);
    if (listing.buyout != listing.current_bid) {
        server.auctions.keep(listing);
        show_change(server, listing, "active", bid.now);
        return tell_success(server, bid.asker, listing.to_public_dict(bid.now));
    }
    request.session.on_hold = true;
    server.change_players(listing.seller_id, request.id(), bid.now, [&server, bid](Fetched seller, Fetched buyer) {
        if (Session* session = server.sessions.find(bid.asker)) server.release(*session);
        answering_refusals(server, bid.asker, [&] { buy_out(server, bid, seller, buyer); });
    });
}

} // namespace

void handle_auction_list(const Request& request) {
    answering_refusals(request.server, request.session.id, [&] { list_item(request); });
}

void handle_auction_bid(const Request& request) {
    answering_refusals(request.server, request.session.id, [&] { place_bid(request); });
}

} // namespace qm
