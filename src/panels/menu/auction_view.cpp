#include "panels/menu/auction_view.h"

#include <fmt/format.h>

#include "app/client_context.h"
#include "base/text.h"
#include "panels/menu/compare_tooltip.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int TITLE = 24, LINE = 18, CLOSE_LINE = 16, GAP = 6, MOST_ROWS = 20;

Rgb rarity_color(std::string_view rarity) {
    constexpr std::pair<std::string_view, Rgb> COLOURS[] = {{"uncommon", {120, 220, 120}},
                                                            {"rare", {120, 180, 255}},
                                                            {"epic", {200, 140, 255}},
                                                            {"legendary", {255, 180, 60}}};
    for (const auto& [name, colour] : COLOURS) {
        if (equal_ignoring_case(name, rarity)) return colour;
    }
    return {220, 230, 245};
}

// When it is too wide, the bidder gives way first and then the item: the prices and the time stay.
std::string line_of(const AuctionRow& row, WallTime now, const Font& font, int width) {
    constexpr double LONGEST_S = 1e9;
    const double left = bound(row.ends_at - double(to_epoch_ms(now)) / 1000, 0.0, LONGEST_S);
    const std::string name = fmt::format("{}x {}", row.quantity, row.item_id);
    const std::string prices =
        fmt::format("  BID:{}  BUY:{}  TOP:", row.current_bid > 0 ? row.current_bid : row.starting_bid,
                    row.buyout ? std::to_string(*row.buyout) : "-");
    const std::string ends = fmt::format("  ENDS:{}s", static_cast<std::int64_t>(left));

    const int room = width - font.width(prices) - font.width(ends);
    const std::string bidder = ellipsize(font, row.current_bidder.empty() ? "-" : row.current_bidder,
                                         std::max(room / 3, room - font.width(name)));
    return ellipsize(font, ellipsize(font, name, room - font.width(bidder)) + prices + bidder + ends, width);
}

} // namespace

const std::vector<AuctionRow>& AuctionView::listings() const { return play_.net.panels().market.listings; }

void AuctionView::closed() {
    if (draft_) draft_->let_go();
}

void AuctionView::refused() {
    std::string reason = fmt::format("Auction unlocks at lv{} (current lv{}).", LEVEL, play_.player().level);
    play_.net.panels().market.message = reason;
    // The auction house has a line for it, but that is behind the door.
    play_.show_party_message(std::move(reason));
}

// ---- Keeping up with the server -------------------------------------------------------------------------------------

void AuctionView::update(Tick, const Rect&) {
    std::vector<std::string> ids;
    for (const AuctionRow& row : listings()) ids.push_back(row.auction_id);
    cursor_.follow(std::move(ids), MOST_ROWS);
    follow_bag();
}

void AuctionView::follow_bag() {
    const std::string& name = menu_.item_for_sale;
    const std::vector<StackedItem>& bag = play_.player().inventory.stacks;
    const auto stack = std::ranges::find_if(bag, [&](const StackedItem& one) { return one.item.name == name; });
    if (name.empty() || stack == bag.end()) return drop_draft();
    if (!draft_ || draft_->item_id() != name) draft_.emplace(name);
    draft_->limit_to(stack->quantity);
}

// With its item, or the next draft would stand there at once, and take the key that was meant for a bid.
void AuctionView::drop_draft() {
    draft_.reset();
    menu_.item_for_sale.clear();
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool AuctionView::handle(const Event& event, const Pointer& pointer) {
    if (draft_ && draft_->handle(event, pointer)) {
        play_.sound("menu_move");
        return true;
    }
    if (const int step = menu::step_of(event); step != 0 && !listings().empty()) {
        cursor_.step(step);
        play_.sound("menu_move");
        return true;
    }
    const Key key = newly_pressed(event);
    if (key == Key('r')) refresh();
    return key == Key('r') || (draft_ && handle_draft_key(key)) || (!listings().empty() && handle_listing_key(key));
}

bool AuctionView::handle_draft_key(Key key) {
    if (confirms(key) || key == Key('l')) {
        play_.net.send(draft_->to_packet());
        play_.sound("menu_confirm");
    } else if (key == Key::backspace) {
        play_.net.panels().market.message = "Listing cancelled.";
        play_.sound("menu_cancel");
    } else {
        return false;
    }
    drop_draft();
    return true;
}

bool AuctionView::handle_listing_key(Key key) {
    const AuctionRow& row = listings()[std::size_t(cursor_.list().chosen())];
    std::optional<std::int64_t> amount;
    if (!draft_ && (confirms(key) || key == Key('b'))) amount = row.least_bid();
    if (key == Key('p')) amount = row.buyout;
    if (amount) play_.net.send({{"type", "auction_bid"}, {"auction_id", row.auction_id}, {"amount", *amount}});
    return amount.has_value();
}

void AuctionView::refresh() { play_.net.send({{"type", "auction_snapshot"}}); }

// ---- Drawing --------------------------------------------------------------------------------------------------------

std::vector<AuctionView::Note> AuctionView::notes_above_sliders() const {
    constexpr Rgb SELECTION{180, 220, 255}, PRICES{200, 255, 200};
    if (!draft_) {
        return {{"Select an item in Inventory first to list it (press L here).", SELECTION, LINE},
                {"Selecting an item starts a draft; adjust qty/price before posting.", PRICES, CLOSE_LINE},
                {"", PRICES, CLOSE_LINE}};
    }
    const std::string_view item = first_characters(draft_->item_id(), AuctionRow::LONGEST_NAME);
    const std::int64_t quantity = draft_->quantity(), bid = draft_->starting_bid(), buyout = draft_->buyout();
    return {{fmt::format("Selected for listing: {} x{} (from Inventory)", item, quantity), SELECTION, LINE},
            {fmt::format("Draft: {}x {}  Bid: {}  Buyout: {}", quantity, item, bid, buyout), menu::HEADING, CLOSE_LINE},
            {fmt::format("Qty: {}   Bid: {}   Buyout: {}", quantity, bid, buyout), PRICES, CLOSE_LINE},
            {"", PRICES, CLOSE_LINE}};
}

// A draft takes the key that otherwise bids, and a listing can't be taken back: the hints say which it is now.
std::vector<AuctionView::Note> AuctionView::notes_below_sliders() const {
    constexpr Rgb HINT{200, 200, 200};
    const Note status{play_.net.panels().market.message, {255, 200, 120}, LINE};
    if (draft_) {
        return {status,
                {"Up/Down: select   P: buyout   R: refresh", HINT, LINE},
                {"Enter/L: post listing   Backspace: cancel   Wheel: fine steps", HINT, LINE}};
    }
    return {status,
            {"Up/Down: select   Enter/B: min bid   P: buyout   R: refresh", HINT, LINE},
            {"L: post listing (pick an item in Inventory first, then adjust qty/price)", HINT, LINE}};
}

// A draft's own lines are cut and not broken, or its sliders would move under the pointer that changes their numbers.
std::vector<AuctionView::Note> AuctionView::fitted(const std::vector<Note>& notes, int width, bool may_break) const {
    constexpr std::size_t MOST_LINES = 2;
    const Font& font = play_.type.menu_small;
    std::vector<Note> lines;
    for (const Note& note : notes) {
        std::vector<std::string> parts{ellipsize(font, note.text, width)};
        if (may_break && parts[0] != note.text) parts = wrap_words(font, note.text, width);
        parts.resize(std::min(parts.size(), MOST_LINES));
        for (std::string& part : parts) lines.push_back({std::move(part), note.colour, note.step});
    }
    return lines;
}

int AuctionView::draw_notes(Canvas& canvas, const std::vector<Note>& notes, Point at) const {
    for (const Note& note : notes) {
        menu::write(canvas, play_.type.menu_small, note.text, at, note.colour);
        at.y += note.step;
    }
    return at.y;
}

int AuctionView::draw_listings(Canvas& canvas, const Rect& place) {
    rows_.clear();
    if (listings().empty()) {
        return menu::write_wrapped(canvas, play_.type.menu,
                                   "No active listings. Press R to refresh or L to list a selected item.", place.at(),
                                   place.w, LINE, menu::MUTED);
    }
    const Font& font = play_.type.menu_small;
    const int pitch = menu::row_pitch(play_), count = int(listings().size()), chosen = cursor_.list().chosen();
    const int shown = bound((place.h - GAP - LINE) / pitch, 1, std::min(count, MOST_ROWS));
    const int first = bound(chosen - shown / 2, 0, count - shown);
    Point at = place.at();
    for (auto index = std::size_t(first); index < std::size_t(first + shown); ++index) {
        const AuctionRow& row = listings()[index];
        const std::string text = line_of(row, play_.net.wall_time(), font, place.w - 24);
        if (int(index) == chosen) {
            menu::draw_row(canvas, play_, text, at, place.w - 12, true);
        } else {
            menu::write(canvas, font, text, at, rarity_color(row.rarity));
        }
        rows_.add({at.x, at.y, font.width(text), font.height()}, index);
        at.y += pitch;
    }
    menu::write(canvas, font, fmt::format("Showing {}-{} of {}", first + 1, first + shown, count), {at.x, at.y + GAP},
                {180, 200, 230});
    return at.y + GAP + LINE;
}

// The listings get the room that all else leaves.
void AuctionView::draw(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    const std::vector<Note> above = fitted(notes_above_sliders(), room.w, !draft_);
    const std::vector<Note> below = fitted(notes_below_sliders(), room.w, true);
    const int sliders = (draft_ ? AuctionDraft::HEIGHT : 0) + 4;
    int taken = TITLE + sliders + GAP;
    for (const Note& note : above) taken += note.step;
    for (const Note& note : below) taken += note.step;

    menu::write(canvas, play_.type.menu, "AUCTION HOUSE", room.at(), menu::TEXT);
    int y = draw_listings(canvas, {room.x, room.y + TITLE, room.w, room.h - taken});
    y = draw_notes(canvas, above, {room.x, y});
    if (draft_) draft_->draw(canvas, play_.type.menu_small, {room.x, y}, room.w);
    draw_notes(canvas, below, {room.x, y + sliders});
    if (const auto row = rows_.at(pointer.at, pointer.viewport)) {
        draw_item_compare_tooltip(canvas, play_, listings()[*row].item, pointer, "");
    }
}

} // namespace qm
