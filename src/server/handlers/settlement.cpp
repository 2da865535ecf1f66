#include "server/handlers/settlement.h"

#include <algorithm>

#include "base/log.h"
#include "characters/stored_bag.h"
#include "server/game/game_server.h"
#include "server/game/numbered_change.h"

namespace qm {
namespace {

bool is_online(const GameServer& server, const PlayerRecord& player) { return server.players.find(player.name()); }

void push_inventory(GameServer& server, const PlayerRecord& player) {
    const json::array* bag = find_array(player.fields(), "inventory");
    if (!bag || !is_online(server, player)) return;
    server.outbox.send_to(player.name(), server.progress_update(player, {{"inventory", with_whole_items(*bag)}}));
}

void push_gold(GameServer& server, const PlayerRecord& player) {
    server.outbox.send_to(player.name(), server.progress_update(player, {{"gold", player.whole("gold")}}));
}

void hand_over(GameServer& server, const Listing& listing, PlayerRecord& player, std::int64_t price) {
    apply_change(server, player, {.gold = -price, .items = {{listing.item, listing.quantity}}});
    push_inventory(server, player);
    if (is_online(server, player)) return;
    log_line("[AUCTION][OFFLINE][ADD] {}: +{}x {}", player.name(), listing.quantity, listing.item_id());
    if (price > 0) log_line("[AUCTION][OFFLINE][PAY] {}: -{}", player.name(), price);
}

void pay_out(GameServer& server, const Listing& listing, PlayerRecord& seller) {
    apply_change(server, seller, {.gold = listing.payout()});
    push_gold(server, seller);
    push_inventory(server, seller);
    if (is_online(server, seller)) return;
    log_line("[AUCTION][OFFLINE][PAYOUT] {}: +{} (fee={})", seller.name(), listing.payout(),
             listing.current_bid - listing.payout());
}

// A bid holds no gold back, so only now does it show whether the winner has it. True when it is the next bidder's turn.
bool settle(GameServer& server, Listing listing, Fetched seller, Fetched bidder, Moment now) {
    if (!seller.record || bidder.unreadable) {
        log_line("[AUCTION][TICK][WARN] listing {} waits for the record of {}", listing.auction_id,
                 seller.record ? listing.current_bidder : listing.seller_id);
        return false;
    }
    PlayerRecord* buyer = bidder.record;
    if (buyer && buyer->whole("gold") >= listing.current_bid && has_room_for(*buyer, listing)) {
        sell(server, listing, *seller.record, *buyer, HowSold::in_time, now);
        return false;
    }
    if (listing.drop_highest_bid()) {
        server.auctions.keep(std::move(listing));
        return true;
    }
    hand_over(server, listing, *seller.record, 0);
    server.auctions.remove(listing.auction_id);
    return false;
}

using Round = std::vector<std::string>; // the listings of one tick, the next one last

// One after the other, with the game going on in between: after a day without a server there may be thousands.
void settle_next(GameServer& server, const std::shared_ptr<Round>& round, Moment now) {
    if (round->empty()) {
        server.auctions.settling = false;
        return;
    }
    // Nothing else touches a listing that has ended.
    const Listing listing = *server.auctions.find(round->back());
    round->pop_back();
    server.change_players(listing.seller_id, listing.current_bidder, now,
                          [&server, round, listing, now](Fetched seller, Fetched bidder) {
                              guarded("[AUCTION][TICK][WARN]", [&] {
                                  if (settle(server, listing, seller, bidder, now)) {
                                      round->push_back(listing.auction_id);
                                  }
                              });
                              server.later([&server, round, now] { settle_next(server, round, now); });
                          });
}

} // namespace

void update_auctions(GameServer& server, Moment now) {
    AuctionHouse& house = server.auctions;
    if (house.follow_clock(now)) server.outbox.send_to_all(house.viewers, house.snapshot());
    if (house.settling) return;
    for (const Listing& listing : house.end_due(now.tick)) {
        show_change(server, listing, listing.current_bidder.empty() ? "expired" : "sold", now);
    }
    const auto round = std::make_shared<Round>(house.ended());
    std::reverse(round->begin(), round->end());
    house.settling = true;
    settle_next(server, round, now);
}

bool has_room_for(const PlayerRecord& buyer, const Listing& listing) {
    return buyer.size() + written_size(listing.item) <= LARGEST_RECORD;
}

void sell(GameServer& server, const Listing& listing, PlayerRecord& seller, PlayerRecord& buyer, HowSold how,
          Moment now) {
    hand_over(server, listing, buyer, listing.current_bid);
    pay_out(server, listing, seller);
    push_gold(server, buyer);
    announce_sale(server, buyer, listing, how, now);
    server.auctions.remove(listing.auction_id);
}

} // namespace qm
