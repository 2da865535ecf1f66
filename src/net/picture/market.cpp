/*
 * Keeps the auction listings in step with the server. A snapshot replaces the whole list; a later
 * change adds, replaces or removes the one row with its auction_id. Both go through read_row,
 * which fills gaps with defaults and settles which item to show. A replaced row keeps its place
 * and a new one goes to the end.
 */
#include "net/picture/market.h"

#include "base/log.h"
#include "base/text.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

std::string name_in(const json::object& row, std::string_view key) {
    return std::string(first_characters(text_or(row, key, ""), AuctionRow::LONGEST_NAME));
}

std::optional<Item> item_from_payload(const json::object* payload) {
    // Without both a name and a type the payload counts as not sent, and read_row turns to the
    // catalogue.
    if (!payload || !find(*payload, "name") || !find(*payload, "type")) return std::nullopt;
    std::optional<Item> item;
    guarded("[NET][AUCTION][WARN]", [&] {
        item = Item::from_dict(*payload);
        item->name = name_in(*payload, "name");
    });
    return item;
}

AuctionRow read_row(const json::object& told) {
    AuctionRow row;
    row.auction_id = text_or(told, "auction_id", "");
    row.item_id = name_in(told, "item_id");
    row.quantity = int_or(told, "quantity", 1);
    row.starting_bid = int_or(told, "starting_bid", 1);
    // A price of 0 or less means that there is no buyout, so `row.buyout` stays empty.
    if (const std::int64_t buyout = int_or(told, "buyout", 0); buyout > 0) row.buyout = buyout;
    row.current_bid = int_or(told, "current_bid", 0);
    row.current_bidder = name_in(told, "current_bidder");
    row.ends_at = real_or(told, "ends_at", 0);
    row.rarity = name_in(told, "rarity");
    if (row.rarity.empty()) row.rarity = name_in(told, "item_rarity");

    if (auto sent = item_from_payload(find_object(told, "item_payload"))) {
        row.item = *std::move(sent);
    } else if (const Item* known = catalogue_item(row.item_id)) {
        row.item = *known;
    } else {
        row.item.name = row.item_id;
        row.item.type = "equipment";
        row.item.slot = "armor";
        if (!row.rarity.empty()) row.item.rarity = row.rarity;
    }
    // Has to wait until the item is settled, since its rarity is the last resort after the two
    // keys above.
    if (row.rarity.empty()) row.rarity = row.item.rarity;
    return row;
}

} // namespace

void Market::read_snapshot(const json::object& packet) {
    listings.clear();
    if (const json::array* rows = find_array(packet, "auctions")) {
        for (const json::value& row : *rows) {
            if (row.is_object()) listings.push_back(read_row(row.get_object()));
        }
    }
    message = "Listings updated.";
}

void Market::read_change(const json::object& told) {
    AuctionRow row = read_row(told);
    const auto known = std::ranges::find(listings, row.auction_id, &AuctionRow::auction_id);
    // Any other status, or none, means the listing is over: a known row is removed, and an unknown
    // one isn't added.
    const bool can_be_bought = text_or(told, "status", "") == "active";
    if (known == listings.end()) {
        if (can_be_bought) listings.push_back(std::move(row));
    } else if (can_be_bought) {
        *known = std::move(row);
    } else {
        listings.erase(known);
    }
}

} // namespace qm
