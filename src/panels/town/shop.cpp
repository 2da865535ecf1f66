/*
 * Runs a shop as a small state machine: a menu of two options, a list to buy from or to sell from,
 * and over the selling list a prompt for the quantity. Input moves a cursor and confirms a row,
 * which leads to a trade on the player's character and a short message about it. Drawing records
 * the clickable places that the next pointer event is tested against, so the two depend on each
 * other. The stock is taken once on opening, while the selling rows are made again on each update.
 */
#include "panels/town/shop.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "net/network_client.h"
#include "play/item_card.h"
#include "play/marks.h"
#include "play/play.h"
#include "ui/list_keys.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"
#include "world/townspeople.h"

namespace qm {
namespace {

// The order matters: confirm() takes index 0 for buying and the other one for selling.
const std::vector<std::string> OPTIONS{"Buy", "Sell"};
constexpr auto RESULT_SHOWS = 2s;
constexpr Size MENU{260, 300}, LIST{320, 360};
constexpr int BETWEEN = 20, HEADER = 28, INDENT = 20, ROWS_SHOWN = 10;
constexpr Rgb AFFORDABLE{120, 255, 120}, TOO_DEAR{255, 120, 120};

} // namespace

void Shop::open(const Townsman& keeper) {
    stock_ = wares_in(keeper.stock);
    options_ = {};
    options_.follow(OPTIONS, ROWS_SHOWN);
    enter(State::menu);
}

// Each change of state starts afresh: click areas of the old screen would carry wrong indices, and
// the list gets a new cursor. In the menu make_rows leaves no rows, which also drops a prompt that
// is still up.
void Shop::enter(State state) {
    state_ = state;
    areas_.clear();
    described_ = -1;
    list_ = {};
    make_rows();
}

std::string Shop::page() const {
    return fmt::format("{} {} {}", int(state_), list_.falls(), prompt_ ? prompt_->item_name() : "");
}

void Shop::back() {
    play_.sound_of_closing();
    if (prompt_) return prompt_.reset();
    enter(shows_list() ? State::menu : State::closed);
}

void Shop::update(Tick) {
    // The bag can change while the list is open, but stock_ is set by open() alone, so the buying
    // rows need no refresh.
    if (state_ == State::selling) make_rows();
}

void Shop::make_rows() {
    rows_.clear();
    if (state_ == State::buying) {
        for (const Item& item : stock_) rows_.push_back({item.name, item.price});
    } else if (state_ == State::selling) {
        for (const auto& [item, held] : play_.player().inventory.stacks)
            rows_.push_back({item.name, selling_price(item), held});
    }
    std::vector<std::string> names;
    for (const Row& row : rows_) names.push_back(row.name);
    list_.follow(std::move(names), ROWS_SHOWN);

    if (!prompt_) return;
    // The prompt follows its item by name: with the stack gone it closes, and with fewer pieces
    // left its limit sinks to them.
    const auto asked = std::ranges::find(rows_, prompt_->item_name(), &Row::name);
    if (asked == rows_.end()) return prompt_.reset();
    prompt_->limit_to(asked->quantity);
}

// ---- What the player does -------------------------------------------------------------------------------------------

bool Shop::handle(const Event& event, const Pointer& pointer) {
    const bool is_press = pressed(event) != Key::none;
    // An empty list has nothing to choose, so any key leaves it; a right press steps back from any
    // state.
    if (is_right_press(event) || (is_press && shows_list() && rows_.empty())) {
        back();
        return true;
    }
    if (prompt_) return handle_prompt(event, pointer);
    if (event.kind == Event::Kind::mouse_move || is_left_press(event)) {
        const auto row = areas_.at(pointer.at, pointer.viewport);
        // Compared before choose(), else the two would match by now and the sound stay out.
        if (row && *row != cursor().list().chosen()) play_.sound("menu_move");
        if (row) cursor().choose(*row);
        // A finger can't hover: its first tap shows what the second one buys.
        const bool is_blind = play_.mobile && shows_list() && row != described_;
        // With row 3 described, a tap on 5 just chooses it; the next draw sets described_ to 5,
        // and a second tap there confirms.
        if (row && is_left_press(event) && !is_blind) confirm();
        return row.has_value();
    }
    if (confirms(newly_pressed(event))) {
        confirm();
        return true;
    }
    const int step = event.kind == Event::Kind::wheel && shows_list() ? -event.steps.y : menu::step_of(event);
    if (step != 0 && pace_.refuses(event, play_.now())) return true;
    cursor().step(step);
    if (step != 0) play_.sound("menu_move");
    return step != 0;
}

// An empty answer equals neither true nor false, so an event that settles nothing passes the three
// tests on sells by. The prompt is reset last because sell_some still reads the name inside it. A
// key that gives no answer is reported as unhandled; other events stay with the prompt.
bool Shop::handle_prompt(const Event& event, const Pointer& pointer) {
    const std::int64_t before = prompt_->quantity();
    const std::optional<bool> sells = prompt_->handle(event, pointer);
    if (prompt_->quantity() != before) play_.sound("menu_move");
    if (sells == true) sell_some(prompt_->item_name(), prompt_->quantity(), Sale::counted);
    if (sells == false) play_.sound("menu_cancel");
    if (sells) prompt_.reset();
    return pressed(event) == Key::none || sells;
}

void Shop::confirm() {
    if (state_ == State::menu) {
        log_line("[SHOP][MENU] {}", options_.name());
        play_.sound("menu_confirm");
        return enter(options_.list().chosen() == 0 ? State::buying : State::selling);
    }
    if (rows_.empty()) return;
    // Buying rows are made from stock_ in its order, so one index fits both. Selling goes by the
    // row's name instead, since the bag may have changed since the rows were made.
    const auto chosen = std::size_t(list_.list().chosen());
    if (state_ == State::buying) return buy_one(stock_[chosen]);
    const Row& row = rows_[chosen];
    // A single piece leaves nothing to ask and is sold at once.
    if (row.quantity <= 1) return sell_some(row.name, 1, Sale::single);
    prompt_.emplace(row.name, row.quantity);
    play_.sound("menu_confirm");
}

void Shop::buy_one(const Item& item) {
    Trade trade;
    play_.net.change_character([&](Player& me) { trade = buy(me, item); });
    if (!trade.done) log_line("[SHOP][BUY] insufficient gold for {}", item.name);
    report("BUY", std::move(trade));
}

void Shop::sell_some(const std::string& name, std::int64_t quantity, Sale sale) {
    Trade trade;
    play_.net.change_character([&](Player& me) { trade = sell(me, name, quantity, sale); });
    report("SELL", std::move(trade));
}

void Shop::report(std::string_view area, Trade trade) {
    if (trade.done) log_line("[SHOP][{}] {}", area, escape_control(trade.message));
    play_.sound(trade.done ? "menu_confirm" : "menu_cancel");
    result_ = std::move(trade.message);
    result_until_ = play_.now() + RESULT_SHOWS;
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

// The shop stands below the minimap, or at the left in the middle of what the bar leaves free.
Point Shop::corner(Size screen) const {
    constexpr int EDGE = 10;
    // The list widens the whole from 260 to 600, so the place can shift when it opens: on a screen
    // 1280 wide with the minimap at x 1000, the menu stands at 1000, but menu and list together
    // start at 1280 - 600 - 10 = 670.
    const Size whole = shows_list() ? Size{MENU.w + BETWEEN + LIST.w, LIST.h} : MENU;
    const Rect& minimap = play_.layout.minimap;
    const int floor = play_.layout.floor();
    const int y = minimap.empty() ? (floor - whole.h) / 2 : minimap.bottom() + EDGE;
    return {bound(minimap.x, EDGE, screen.w - whole.w - EDGE), bound(y, EDGE, floor - EDGE - whole.h)};
}

void Shop::draw(Canvas& canvas, const Pointer& pointer) {
    const Point at = corner(canvas.size());
    // The areas hold numbers of options in the menu state and numbers of rows in a list state,
    // never both, so handle() can give them to whichever cursor is in use.
    areas_.clear();
    draw_menu(canvas, {at.x, at.y, MENU.w, MENU.h});
    if (shows_list()) {
        const Rect list{at.x + MENU.w + BETWEEN, at.y, LIST.w, LIST.h};
        draw_list(canvas, list);
        if (!prompt_) draw_card(canvas, {list.right() + BETWEEN / 2, list.y});
    }
    described_ = shows_list() ? list_.list().chosen() : -1;
    if (prompt_) prompt_->draw(canvas, play_.type, pointer);
}

void Shop::draw_frame(Canvas& canvas, const Rect& panel, std::string_view title) const {
    draw_titled_frame(canvas, play_.type.menu, panel, title, {},
                      {.header = HEADER, .title = menu::MUTED, .close_button = false, .indent = INDENT, .veil = true});
}

// `pill` is the most that the line may take.
void Shop::draw_line(Canvas& canvas, std::string_view text, Point at, const Rect& pill, Point tip, bool chosen) const {
    const Font& font = play_.type.menu_small;
    if (chosen) {
        menu::mark_chosen(canvas, play_, font, {pill.x, pill.y, std::min(pill.w, font.width(text) + 24), pill.h}, tip);
    }
    canvas.text(font, text, at, chosen ? menu::TEXT : menu::MUTED);
}

void Shop::draw_menu(Canvas& canvas, const Rect& panel) {
    const Font& font = play_.type.menu_small;
    draw_frame(canvas, panel, "SHOP");
    canvas.text(font, fmt::format("GIL: {}", play_.player().gold), {panel.right() - 16, panel.y + 9}, {180, 206, 240},
                Align::right);
    int y = panel.y + HEADER + 10;
    for (const std::string& line : wrap_words(font, "What would you like to do?", panel.w - 2 * INDENT)) {
        canvas.text(font, line, {panel.x + INDENT, y}, menu::DIM);
        y += font.line_step() + 2;
    }
    y += 6;
    const int pitch = font.line_step() + 8;
    for (int i = 0; i < options_.count(); ++i, y += pitch) {
        if (state_ == State::menu) areas_.add({panel.x + 14, y - 2, panel.w - 28, pitch}, i);
        draw_line(canvas, OPTIONS[std::size_t(i)], {panel.x + 40, y}, {panel.x + 28, y - 2, 220, font.height() + 6},
                  {panel.x + 32, y + font.height() / 2}, i == options_.list().chosen());
    }
}

void Shop::draw_list(Canvas& canvas, const Rect& panel) {
    const Font& font = play_.type.menu_small;
    const Rect inside{panel.x + INDENT, panel.y + HEADER + 10, panel.w - 2 * INDENT, 302};
    draw_frame(canvas, panel, state_ == State::buying ? "Buying" : "Selling");
    if (rows_.empty()) canvas.text(font, "Nothing here.", inside.at() + Point{0, 30}, menu::DIM);

    const int pitch = font.line_step() + 8;
    const ListCursor& list = list_.list();
    for (int i = list.first(); i < list.end(); ++i) {
        const Row& row = rows_[std::size_t(i)];
        // A long name gives way to the numbers.
        std::string numbers = fmt::format(" - {}G", row.price);
        // Both kinds put their part before the price: 5 pieces at 12 give " x5 - 12G", and a ware
        // for level 10 shown at level 7 gives " (lvl 10+) - 12G".
        if (state_ == State::selling) {
            numbers = fmt::format(" x{}{}", row.quantity, numbers);
        } else if (const std::int64_t level = stock_[std::size_t(i)].level_req; level > play_.player().level) {
            numbers = fmt::format(" (lvl {}+){}", level, numbers);
        }
        const std::string text = ellipsize(font, row.name, inside.w - 16 - font.width(numbers)) + numbers;
        const int y = list.place(i, inside, pitch).y;
        areas_.add({panel.x + 10, y - 2, panel.w - 20, pitch}, i);
        draw_line(canvas, text, {inside.x + 8, y}, {inside.x + 2, y - 2, inside.w - 4, font.height() + 6},
                  {inside.x + 2, y + font.height() / 2}, i == list.chosen());
    }
    const Rect track{panel.right() - 18, inside.y, 8, inside.h};
    draw_scroll_bar(canvas, track, list.thumb(track), menu::MUTED);

    // Anything drawn after this return would vanish along with the message.
    if (play_.now() >= result_until_) return;
    const std::vector<std::string> lines = wrap_words(font, result_, inside.w);
    // The message grows upwards: its last line starts 30 above the bottom, so three lines with a
    // step of 16 start 62 above it.
    int y = panel.bottom() - 30 - (static_cast<int>(lines.size()) - 1) * font.line_step();
    for (const std::string& line : lines) {
        canvas.text(font, line, {inside.x, y}, menu::TEXT);
        y += font.line_step();
    }
}

// Gives null for an empty list, and when the item has left the bag since the rows were last made.
// The pointer leads into stock_ or the player's bag, so it mustn't be kept past a change of
// either.
const Item* Shop::chosen_item() const {
    if (rows_.empty()) return nullptr;
    if (state_ == State::buying) return &stock_[std::size_t(list_.list().chosen())];
    const std::vector<StackedItem>& stacks = play_.player().inventory.stacks;
    const auto stack = std::ranges::find_if(stacks, [&](const auto& one) { return one.item.name == list_.name(); });
    return stack == stacks.end() ? nullptr : &stack->item;
}

void Shop::draw_card(Canvas& canvas, Point corner) const {
    const Item* item = chosen_item();
    if (!item) return;
    TooltipLine line{fmt::format("COSTS {} GIL", item->price),
                     item->price > play_.player().gold ? TOO_DEAR : AFFORDABLE};
    if (state_ == State::selling) line = {fmt::format("BRINGS {} GIL", selling_price(*item)), AFFORDABLE};
    draw_ware_card(canvas, play_, *item, std::move(line), corner);
}

} // namespace qm
