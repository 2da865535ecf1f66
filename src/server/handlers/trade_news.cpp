#include "server/handlers/trade_news.h"

#include <fmt/format.h>

#include "model/item_catalogue.h"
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

// The thing by its own name, and nothing when there may be no banner.
const Item* item_for_banner(GameServer& server, const PlayerRecord& trader, const Listing& listing, Moment now) {
    const Item* item = find_item(listing.item_id());
    return item && may_have_banner(server, trader, now) ? item : nullptr;
}

} // namespace

void show_change(GameServer& server, const Listing& listing, std::string_view status, Moment now) {
    server.outbox.send_to_all(server.auctions.viewers, json::object{{"type", "auction_result"},
                                                                    {"status", "changed"},
                                                                    {"auction", listing.to_public_dict(now, status)}});
}

void announce_listing(GameServer& server, const PlayerRecord& seller, const Listing& listing, Moment now) {
    const Item* item = item_for_banner(server, seller, listing, now);
    if (!item) return;
    const std::string news = fmt::format("{} listed {}x {} starting at {} gil", seller.name(), listing.quantity,
                                         item->name, listing.starting_bid);
    server.outbox.broadcast(announcement(news, LISTING_SHOWS_MS));
}

void announce_sale(GameServer& server, const PlayerRecord& buyer, const Listing& listing, HowSold how, Moment now) {
    const Item* item = item_for_banner(server, buyer, listing, now);
    if (!item) return;
    const std::string news = fmt::format("{}x {} sold for {} gil{} to {}", listing.quantity, item->name,
                                         listing.current_bid, how == HowSold::buyout ? " (buyout)" : "", buyer.name());
    server.outbox.broadcast(announcement(news, SALE_SHOWS_MS));
}

} // namespace qm
