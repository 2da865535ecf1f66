/*
 * Shows the market's listings and lets the player bid, buy out or draft a listing of his own. The
 * listings and the message line live in the network state, and update() brings the cursor, the
 * watched price and the draft into line with them and with the bag. Keys, buttons and pressable
 * texts become a Deed, which carry_out() performs by sending a packet, changing the draft or
 * showing the inventory. draw() refills the click areas that handle_press() looks up, so what can
 * be pressed is what was last drawn.
 */
#include "panels/menu/auction_view.h"

#include <fmt/format.h>

#include "app/client_context.h"
#include "base/text.h"
#include "panels/menu/rows.h"
#include "play/item_card.h"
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

// When a line is too wide, the bidder gives way first and then the item: the prices and the time stay.
std::string line_of(const AuctionRow& row, WallTime now, const Font& font, int width) {
    // ends_at counts seconds and the clock milliseconds: 1000.0 against 940500 leaves 59.5, shown
    // as 59s. An auction past its end shows 0s, and the upper bound keeps the cast to an integer
    // within range.
    constexpr double LONGEST_S = 1e9;
    const double left = bound(row.ends_at - double(to_epoch_ms(now)) / 1000, 0.0, LONGEST_S);
    const std::string name = fmt::format("{}x {}", row.quantity, row.item_id);
    const std::string prices =
        fmt::format("  BID:{}  BUY:{}  TOP:", row.current_bid > 0 ? row.current_bid : row.starting_bid,
                    row.buyout ? std::to_string(*row.buyout) : "-");
    const std::string ends = fmt::format("  ENDS:{}s", static_cast<std::int64_t>(left));

    // What the prices and the time leave for the name and the bidder. With 300 pixels and a name
    // of 250 the bidder may take max(100, 50) = 100; with a name of 120 he may take 180. A bidder
    // who needs less leaves the rest to the name.
    const int room = width - font.width(prices) - font.width(ends);
    const std::string bidder = ellipsize(font, row.current_bidder.empty() ? "-" : row.current_bidder,
                                         std::max(room / 3, room - font.width(name)));
    return ellipsize(font, ellipsize(font, name, room - font.width(bidder)) + prices + bidder + ends, width);
}

} // namespace

const std::vector<AuctionRow>& AuctionView::listings() const { return play_.net.panels().market.listings; }

// Looks the cursor's auction id up anew at each call, so a list in another order still gives the
// same auction. Null when the id isn't in the list. The pointer goes into the market's own vector:
// don't keep it beyond a change of the list.
const AuctionRow* AuctionView::chosen_listing() const {
    const auto row = std::ranges::find(listings(), cursor_.name(), &AuctionRow::auction_id);
    return row == listings().end() ? nullptr : &*row;
}

// clang-format off
const std::vector<AuctionView::Button> AuctionView::AMONG_LISTINGS{
    {Deed::bid,         Key('b'), "Enter/B: min bid"}, // the first one is what Return does
    {Deed::buy_out,     Key('p'), "P: buyout"},
    {Deed::draft,       Key('l'), "L: list an item"},
    {Deed::choose_item, Key('i'), "I: other item"},
    {Deed::refresh,     Key('r'), "R: refresh"},
};
// Posting stands first because handle_key() and draw_buttons() take index 0 while a draft is open,
// whatever chosen_ says.
const std::vector<AuctionView::Button> AuctionView::WITH_A_DRAFT{
    {Deed::post,   Key('l'),       "Enter/L: post listing"},
    {Deed::cancel, Key::backspace, "Backspace: cancel"},
};
// clang-format on

void AuctionView::opened() {
    chosen_ = 0;
    carry_out(Deed::refresh);
    // The exchange clears the wish as it reads it, so that the next opening shows the listings
    // again.
    if (std::exchange(menu_.lists_at_once, false)) begin_draft();
}

bool AuctionView::back() {
    if (!draft_) return false;
    carry_out(Deed::cancel);
    return true;
}

void AuctionView::refused() {
    std::string reason = fmt::format("Auction unlocks at lv{} (current lv{}).", LEVEL, play_.player().level);
    play_.net.panels().market.message = reason;
    // The auction house has a line for messages, but who is refused doesn't see it.
    play_.show_party_message(std::move(reason));
}

// ---- Keeping up with the server -------------------------------------------------------------------------------------

void AuctionView::update(Tick now, const Rect&) {
    std::vector<std::string> ids;
    for (const AuctionRow& row : listings()) ids.push_back(row.auction_id);
    // The ids go in the order of the listings, since draw_listings() uses the cursor's position as
    // an index into them. This has to come before follow_price(), which finds its listing by the
    // cursor's name.
    cursor_.follow(std::move(ids), MOST_ROWS);
    cursor_.update(now);
    follow_price();
    risen_.update(now);
    follow_bag();
}

// Starts risen_ when the bid on the chosen listing changes while it stays chosen, and offer()
// sends no bid as long as risen_ refuses. A change from 100 to 120 by somebody else starts it, the
// player's own bid doesn't. Choosing another listing resets it, as a different price there is no
// rise.
void AuctionView::follow_price() {
    const AuctionRow* row = chosen_listing();
    if (!row) return;
    const auto before = std::exchange(price_, {row->auction_id, row->current_bid});
    if (before.first != row->auction_id) {
        risen_ = {};
    } else if (before != price_ && row->current_bidder != play_.player().name) {
        risen_.begin();
    }
}

// Keeps the draft within what the player still holds. It goes by the first stack with the item's
// name: if there is none the draft is dropped, and otherwise the size of that stack is its limit.
void AuctionView::follow_bag() {
    if (!draft_) return;
    const std::vector<StackedItem>& bag = play_.player().inventory.stacks;
    const auto stack = std::ranges::find_if(bag, [&](const auto& one) { return one.item.name == draft_->item_id(); });
    if (stack == bag.end()) return draft_.reset();
    draft_->limit_to(stack->quantity);
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool AuctionView::handle(const Event& event, const Pointer& pointer) {
    // An open draft sees the event first, so that it can take the arrows for its sliders. What it
    // doesn't take goes on to the buttons and keys.
    if (draft_ && draft_->handle(event, pointer)) {
        play_.sound("menu_move");
        return true;
    }
    return is_left_press(event) ? handle_press(event, pointer) : handle_key(event);
}

bool AuctionView::handle_press(const Event&, const Pointer& pointer) {
    if (const auto deed = deeds_.at(pointer.at, pointer.viewport)) {
        carry_out(*deed);
        return true;
    }
    const auto row = rows_.at(pointer.at, pointer.viewport);
    if (!row) return false;
    cursor_.choose(int(*row));
    play_.sound("menu_move");
    return true;
}

bool AuctionView::handle_key(const Event& event) {
    const int step = event.kind == Event::Kind::wheel ? -event.steps.y : menu::step_of(event);
    const Key key = newly_pressed(event), arrow = arrow_key(pressed(event));
    if (!draft_ && step != 0 && !listings().empty()) {
        cursor_.step(step);
        play_.sound("menu_move");
        return true;
    }
    if (!draft_ && (arrow == Key::left || arrow == Key::right)) {
        const std::size_t count = buttons().size();
        // Goes round at both ends. Left adds count - 1 in place of subtracting, as chosen_ is
        // unsigned: from 0 with five buttons it gives (0 + 4) % 5 = 4, the last one.
        chosen_ = (chosen_ + (arrow == Key::left ? count - 1 : 1)) % count;
        play_.sound("menu_move");
        return true;
    }
    // A confirming key presses the lit button, and another key looks for the button that bears it.
    // A key that the current set of buttons lacks gives end(), and the event counts as not
    // handled.
    const auto button = confirms(key) ? buttons().begin() + std::ptrdiff_t(draft_ ? 0 : chosen_)
                                      : std::ranges::find(buttons(), key, &Button::key);
    if (button == buttons().end()) return false;
    carry_out(button->deed);
    return true;
}

// Keys, buttons, pressable texts, opened() and back() all end here. The packets are only requests:
// the listings aren't touched on this side.
void AuctionView::carry_out(Deed deed) {
    chosen_ = 0; // nobody buys twice because his thumb is quick
    switch (deed) {
        case Deed::bid:
        case Deed::buy_out:
            return offer(deed == Deed::buy_out);
        case Deed::draft:
            return begin_draft();
        case Deed::choose_item:
            return menu_.show("inventory");
        case Deed::refresh:
            return play_.net.send({{"type", "auction_snapshot"}});
        case Deed::post:
            return post_draft();
        case Deed::cancel:
            draft_.reset();
            play_.net.panels().market.message = "Listing cancelled.";
            return play_.sound("menu_cancel");
    }
}

void AuctionView::offer(bool buys_out) {
    follow_price(); // the news may have come in this very frame
    const AuctionRow* row = chosen_listing();
    // A refusing cursor stops both kinds of offer. A price that has just changed stops only the
    // bid, because a buyout offers the listing's buyout figure whatever the current bid is.
    if (!row || cursor_.refuses() || (!buys_out && risen_.refuses())) return;
    const std::optional<std::int64_t> amount = buys_out ? row->buyout : row->least_bid();
    if (!amount) return;
    json::object bid{{"type", "auction_bid"}, {"auction_id", row->auction_id}, {"amount", *amount}};
    // The server raises what is too little, but nobody binds himself to more than he reads here.
    if (!buys_out) bid["current_bid"] = row->current_bid;
    play_.net.send(std::move(bid));
}

void AuctionView::begin_draft() {
    if (menu_.item_for_sale.empty()) return menu_.show("inventory");
    draft_.emplace(menu_.item_for_sale);
    // Limits the fresh draft to the stack in the bag at once, not only at the next update(), and
    // drops it if the item is no longer there.
    follow_bag();
    play_.net.panels().market.message.clear(); // it told of something else
    play_.sound("menu_confirm");
}

void AuctionView::post_draft() {
    play_.net.send(draft_->to_packet());
    draft_.reset();
    play_.sound("menu_confirm");
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

std::vector<AuctionView::Note> AuctionView::notes_above_sliders() const {
    constexpr Rgb SELECTION{180, 220, 255}, PRICES{200, 255, 200};
    if (!draft_ && menu_.item_for_sale.empty()) {
        return {{"Select an item in Inventory first to list it (press L here).", SELECTION, LINE, Deed::choose_item}};
    }
    if (!draft_) {
        return {{fmt::format("Selected for listing: {} (from Inventory)", menu_.item_for_sale), SELECTION, LINE,
                 Deed::choose_item},
                {"Press L to start a listing draft, then adjust qty/price before posting.", PRICES, LINE, Deed::draft}};
    }
    const std::string_view item = first_characters(draft_->item_id(), AuctionRow::LONGEST_NAME);
    const std::int64_t quantity = draft_->quantity(), bid = draft_->starting_bid(), buyout = draft_->buyout();
    return {{fmt::format("Selected for listing: {} x{} (from Inventory)", item, quantity), SELECTION, LINE},
            {fmt::format("Draft: {}x {}  Bid: {}  Buyout: {}", quantity, item, bid, buyout), menu::HEADING, CLOSE_LINE},
            {fmt::format("Qty: {}   Bid: {}   Buyout: {}", quantity, bid, buyout), PRICES, 2 * CLOSE_LINE}};
}

std::vector<AuctionView::Note> AuctionView::notes_below_sliders() const {
    constexpr Rgb HINT{200, 200, 200};
    const Note message{play_.net.panels().market.message, {255, 200, 120}, LINE};
    if (!draft_) {
        const AuctionRow* row = chosen_listing();
        // Without a chosen listing nobody leads. The text is then empty, but still takes its 18
        // pixels in the layout.
        const bool leads = row && row->current_bidder == play_.player().name;
        return {message,
                {leads ? "You lead the bidding: unless somebody bids more, it is yours when its time is up." : "", HINT,
                 LINE},
                {"Up/Down: select   Left/Right: what to do", HINT, LINE + GAP}};
    }
    return {
        message,
        {"Backspace cancels this. Once posted it stays up for 10 minutes, and comes back if nobody bids.", HINT, LINE},
        {"Up/Down: choose a slider   Left/Right: move it", HINT, LINE + GAP}};
}

// A draft's own lines are cut and not broken, or its sliders would move under the pointer that changes their numbers.
std::vector<AuctionView::Note> AuctionView::fitted(const std::vector<Note>& notes, int width, bool may_break) const {
    constexpr std::size_t MOST_LINES = 2;
    const Font& font = play_.type.menu_small;
    std::vector<Note> lines;
    for (const Note& note : notes) {
        // If nothing was cut the text fits on one line, so words are wrapped only where something
        // would be lost. What goes beyond the second line is dropped.
        std::vector<std::string> parts{ellipsize(font, note.text, width)};
        if (may_break && parts[0] != note.text) parts = wrap_words(font, note.text, width);
        parts.resize(std::min(parts.size(), MOST_LINES));
        // Each part keeps the full step and the deed: a note of step 24 broken in two takes 48
        // pixels, and one that names a deed can be pressed on both lines.
        for (std::string& part : parts) lines.push_back({std::move(part), note.colour, note.step, note.deed});
    }
    return lines;
}

int AuctionView::draw_notes(Canvas& canvas, const std::vector<Note>& notes, Point at) {
    const Font& font = play_.type.menu_small;
    for (const Note& note : notes) {
        menu::write(canvas, font, note.text, at, note.colour);
        if (note.deed) deeds_.add({at.x, at.y, font.width(note.text), note.step}, *note.deed);
        at.y += note.step;
    }
    return at.y;
}

int AuctionView::draw_listings(Canvas& canvas, const Rect& place) {
    // Comes before the early return, or the rows of a former list could still be pressed when
    // there are none.
    rows_.clear();
    if (listings().empty()) {
        const int end = menu::write_wrapped(canvas, play_.type.menu,
                                            "No active listings. Press R to refresh or L to list a selected item.",
                                            place.at(), place.w, LINE, menu::MUTED);
        deeds_.add({place.x, place.y, place.w, end - place.y}, Deed::draft);
        return end;
    }
    const Font& font = play_.type.menu_small;
    const int pitch = menu::row_pitch(play_), count = int(listings().size()), chosen = cursor_.list().chosen();
    // GAP and LINE are kept for the count below the rows. A height of 204 with a pitch of 20 gives
    // (204 - 24) / 20 = 9 rows. One row is shown however little room there is.
    const int shown = bound((place.h - GAP - LINE) / pitch, 1, std::min(count, MOST_ROWS));
    // Puts the chosen row in the middle where the ends of the list allow it. With 30 listings, 9
    // shown and index 15 chosen, the first is 15 - 4 = 11; index 2 gives 0 and index 29 gives 21.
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
        // The index counts in the whole list and not among the rows shown, as the cursor and the
        // tooltip need it. Only the text itself can be pressed, not the empty space to its right.
        rows_.add({at.x, at.y, font.width(text), font.height()}, index);
        at.y += pitch;
    }
    menu::write(canvas, font, fmt::format("Showing {}-{} of {}", first + 1, first + shown, count), {at.x, at.y + GAP},
                {180, 200, 230});
    return at.y + GAP + LINE;
}

std::vector<Rect> AuctionView::places_of_buttons(const Rect& room) const {
    std::vector<std::string_view> labels;
    for (const Button& button : buttons()) labels.push_back(button.label);
    return menu::places_of_buttons(play_, labels, room);
}

void AuctionView::draw_buttons(Canvas& canvas, const std::vector<Rect>& places, const Pointer& pointer) {
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Places were made from the same buttons in the same order, so one index serves both.
        const Button& button = buttons()[i];
        const bool lit = i == (draft_ ? 0 : chosen_) || pointer.on(places[i]);
        menu::draw_button(canvas, play_, button.label, places[i], lit, lit ? menu::TEXT : menu::MUTED);
        deeds_.add(places[i], button.deed);
    }
}

// The listings get the room that all else leaves.
void AuctionView::draw(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    deeds_.clear();
    const std::vector<Note> above = fitted(notes_above_sliders(), room.w, !draft_);
    const std::vector<Note> below = fitted(notes_below_sliders(), room.w, true);
    const int sliders = (draft_ ? AuctionDraft::HEIGHT : 0) + 4;
    // Adds up what isn't listings. The notes are counted after breaking, as a message on two lines
    // takes its step twice. Without a draft and with buttons 20 high the sum starts at 24 + 4 + 12
    // + 20 = 60.
    int taken = TITLE + sliders + 2 * GAP + places_of_buttons(room).back().bottom() - room.y;
    for (const Note& note : above) taken += note.step;
    for (const Note& note : below) taken += note.step;

    menu::write(canvas, play_.type.menu, "AUCTION HOUSE", room.at(), menu::TEXT);
    int y = draw_listings(canvas, {room.x, room.y + TITLE, room.w, room.h - taken});
    y = draw_notes(canvas, above, {room.x, y});
    if (draft_) draft_->draw(canvas, play_, {room.x, y}, room.w);
    y = draw_notes(canvas, below, {room.x, y + sliders});
    draw_buttons(canvas, places_of_buttons({room.x, y, room.w, 0}), pointer);
    // Comes last so that the tooltip lies over the rest. draw_listings() has just filled rows_, so
    // the index fits the listings. The empty hint replaces the default one, which speaks of
    // equipping.
    if (const auto row = rows_.at(pointer.at, pointer.viewport)) {
        draw_item_compare_tooltip(canvas, play_, listings()[*row].item, pointer, "");
    }
}

} // namespace qm
