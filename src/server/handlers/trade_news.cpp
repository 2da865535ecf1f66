#include "server/handlers/trade_news.h"

#include <fmt/format.h>

#include "server/game/game_server.h"
#include "server/handlers/chat.h"

namespace qm {
namespace {

constexpr std::int64_t LISTING_SHOWS_MS = 9000, SALE_SHOWS_MS = 6000;

bool may_have_banner(GameServer& server, const PlayerRecord& trader, Moment now) {
    const Session* session = server.sessions.find(trader.session);
    const std::string ip = session ? session->ip : "";
    return !trader.flag("muted") && server.budgets.banners.spend(trader.name(), ip, now.tick) == 0ms;
}

} // namespace

void show_change(GameServer& server, const Listing& listing, std::string_view status, Moment now) {
    server.outbox.send_to_all(server.auctions.viewers, json::object{{"type", "auction_result"},
                                                                    {"status", "changed"},
                                                                    {"auction", listing.to_public_dict(now, status)}});
}

void announce_listing(GameServer& server, const PlayerRecord& seller, const Listing& listing, Moment now) {
    if (!may_have_banner(server, seller, now)) return;
    const std::string news = fmt::format("{} listed {}x {} starting at {} gil", seller.name(), listing.quantity,
                                         listing.item_id(), listing.starting_bid);
    server.outbox.broadcast(announcement(news, LISTING_SHOWS_MS));
}

void announce_sale(GameServer& server, const PlayerRecord& buyer, const Listing& listing, HowSold how, Moment now) {
    if (!may_have_banner(server, buyer, now)) return;
    const std::string news = fmt::format("{}x {} sold for {} gil{} to {}", listing.quantity, listing.item_id(),
                                         listing.current_bid, how == HowSold::buyout ? " (buyout)" : "", buyer.name());
    server.outbox.broadcast(announcement(news, SALE_SHOWS_MS));
}

} // namespace qm
