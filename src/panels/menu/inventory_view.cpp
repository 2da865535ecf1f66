/*
 * Shows the bag as a list on tabs by category, and uses, wears, sorts or offers its items for
 * sale. listed_ maps the rows of the open tab to places in the bag; follow_bag() rebuilds it
 * through list_tab() when the bag's contents shift. draw() records buttons, which handle() looks
 * up for clicks. A chosen row leads to a question first, and only a yes reaches use(), which
 * changes the character through the network client.
 */
#include "panels/menu/inventory_view.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/actions.h"
#include "characters/bag_order.h"
#include "characters/equipment.h"
#include "model/item_kinds.h"
#include "net/network_client.h"
#include "panels/menu/auction_view.h"
#include "panels/menu/rows.h"
#include "play/item_card.h"
#include "play/play.h"
#include "rules/item_use.h"
#include "ui/presses.h"

namespace qm {
namespace {

// The tabs in the order of `ItemCategory`.
constexpr std::string_view INV_TAB_LABELS[] = {"All", "Equipment", "Consumables", "Crafting"};

constexpr int INDENT = 20, LIST_TOP = 24;
constexpr int BELOW_LIST = 60; // for the question

// Drawing, fitting the rows and dragging all measure with this one pitch; they would drift apart
// if one of them used another.
int pitch_of(const Play& play) { return play.type.menu_small.line_step() + 10; }

// Either the type or the slot may mark an item as gear, in capitals or not. use() equips such
// items and uses up the others.
bool is_to_be_worn(const Item& item) {
    const auto names_gear = [](const std::string& word) {
        return word == "weapon" || word == "armor" || word == "accessory";
    };
    return lower(item.type) == "equipment" || names_gear(lower(item.type)) || names_gear(lower(item.slot));
}

// These return what the player is told.

std::string wear(Player& me, std::size_t place, const PaperDoll* paper_doll) {
    const GearChange change = equip_item(me, place, paper_doll);
    log_line("[INV][EQUIP] {}", escape_control(change.text));
    return change.text;
}

std::string use_up(Player& me, std::size_t place) {
    const ActionResult result = use_item(me, place);
    log_line("[INV][USE] {}", escape_control(result.text));
    return result.text;
}

// A name that is too long gives way to the count.
std::string row_text(const Font& font, const StackedItem& stack, int width) {
    // The tail is built first and kept whole, and the name gets the rest. With a width of 300 and
    // a tail of 90, the name is cut to 210.
    std::string tail = fmt::format(" x{}", stack.quantity);
    if (!stack.item.rarity.empty()) tail += fmt::format(" [{}]", ellipsize(font, capitalize(stack.item.rarity), 160));
    return ellipsize(font, stack.item.name, width - font.width(tail)) + tail;
}

} // namespace

// ---- The list -------------------------------------------------------------------------------------------------------

const StackedItem& InventoryView::stack_in(int row) const {
    // Goes from the row to a place in the bag and from there to the stack. Both steps are checked
    // and throw on a stale number, so listed_ must match the bag before this is called.
    return play_.player().inventory.stacks.at(listed_.at(static_cast<std::size_t>(row)));
}

void InventoryView::update(Tick, const Rect& room) {
    // With a height of 450 and a pitch of 30, (450 - 24 - 60) / 30 gives 12 rows. At least one row
    // remains in a very low room.
    const int rows = std::max(1, (room.h - LIST_TOP - BELOW_LIST) / pitch_of(play_));
    // The list is rebuilt only when the number of rows changes, because list_tab() also drops the
    // buttons and a drag in progress.
    if (std::exchange(rows_, rows) != rows) list_tab();
    follow_bag();
}

void InventoryView::listen(Tick) {
    follow_bag();
    menu_.item_for_sale = cursor().name();
}

// Neither an open question nor a held row survives closing, so the view comes back with the plain
// list.
void InventoryView::closed() {
    asked_.reset();
    grabbed_.reset();
}

void InventoryView::follow_bag() {
    const std::vector<StackedItem>& stacks = play_.player().inventory.stacks;
    const auto is_named = [](const StackedItem& stack, const std::string& name) { return stack.item.name == name; };
    // Only names and their order are compared. A new quantity needs no rebuilding, since the rows
    // read their stacks from the bag when they are drawn.
    if (std::equal(stacks.begin(), stacks.end(), bag_.begin(), bag_.end(), is_named)) return;
    bag_.clear();
    for (const StackedItem& stack : stacks) bag_.push_back(stack.item.name);
    list_tab();

    // The question may stay as it is while the same name is still at its place.
    if (!asked_ || (asked_->place < bag_.size() && bag_[asked_->place] == asked_->name)) return;
    // Otherwise it follows the first stack of that name: asked about place 4, it moves to 3 when a
    // stack before it is gone. When the name isn't found, the question is dropped, so that a yes
    // can't hit another item.
    asked_->place = static_cast<std::size_t>(std::find(bag_.begin(), bag_.end(), asked_->name) - bag_.begin());
    if (asked_->place == bag_.size()) asked_.reset();
}

void InventoryView::list_tab() {
    const std::vector<StackedItem>& stacks = play_.player().inventory.stacks;
    const auto category = static_cast<ItemCategory>(tab_);
    std::vector<std::string> names;
    listed_.clear();
    for (std::size_t place = 0; place < stacks.size(); ++place) {
        // A tab's number is used as its category, so the labels, the tabs and the enum must keep
        // the same order.
        if (category != ItemCategory::all && inv_category(stacks[place].item) != category) continue;
        listed_.push_back(place);
        names.push_back(stacks[place].item.name);
    }
    cursor().follow(std::move(names), rows_);
    buttons_.clear(); // a click on a row as it was drawn would hit another item now
    grabbed_.reset();
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool InventoryView::handle(const Event& event, const Pointer& pointer) {
    const std::optional<Button> under = buttons_.at(pointer.at, pointer.viewport);
    const bool presses_auction = is_left_press(event) && under && under->kind == Button::Kind::auction;
    // Checked before the question, so the auction can be reached while one is open. An empty tab
    // has no item to offer and is left out.
    if (!listed_.empty() && (presses_auction || newly_pressed(event) == Key('l'))) {
        list_at_auction();
        return true;
    }
    // The wheel gets past an open question, so the list can still scroll behind it; other events
    // go to the answer.
    if (asked_ && event.kind != Event::Kind::wheel) return handle_question(event, pointer);
    if (is_left_press(event)) {
        if (!under) return false;
        if (under->kind == Button::Kind::row) {
            // Pressing a row does nothing yet, as it may become a drag. The first visible row and
            // the pointer are kept so that pull() can measure from them.
            grabbed_ = {under->number, cursor().list().first(), pointer.logical()};
        } else {
            click(*under);
        }
        return true;
    }
    return grabbed_ ? pull(event, pointer) : handle_key(event);
}

bool InventoryView::pull(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::mouse_move) {
        // Less than a whole pitch counts as zero in both directions. Pulling up from 300 to 235
        // with a pitch of 30 gives 65 / 30, so 2 rows further down the list.
        const int rows = (grabbed_->at.y - pointer.logical().y) / pitch_of(play_);
        // Stays set even when the pointer returns to where it started, so that letting go after a
        // drag never counts as a click.
        if (rows != 0) grabbed_->scrolls = true;
        // The goal is counted from the first row at the time of the press, and the current first
        // row is taken off. From 5, pulled by 2 and already at 6, the list moves by 1; repeated
        // events don't add up.
        if (grabbed_->scrolls) cursor().scroll(grabbed_->first + rows - cursor().list().first());
        return true;
    }
    if (event.kind != Event::Kind::mouse_up) return handle_key(event);
    // The hold ends before the click is carried out, whether or not the list was scrolled.
    const Grabbed grabbed = *std::exchange(grabbed_, std::nullopt);
    if (!grabbed.scrolls) click({Button::Kind::row, grabbed.row});
    return true;
}

bool InventoryView::handle_key(const Event& event) {
    const Key key = arrow_key(pressed(event));
    const bool filled = !listed_.empty();
    // The arrows work on an empty tab too, while the tab key needs a filled one.
    if (key == Key::left || key == Key::right || (filled && key == Key::tab)) {
        // The tabs wrap around: of four, left from 0 gives -1 and so 3, right from 3 gives 4 and
        // so 0.
        show_tab(floor_mod(tab_ + (key == Key::left ? -1 : 1), TABS));
    } else if (filled && cursor().move(event)) {
        play_.sound("menu_move");
    } else if (filled && confirms(newly_pressed(event))) {
        ask();
    } else {
        return false;
    }
    return true;
}

void InventoryView::click(const Button& button) {
    switch (button.kind) {
        case Button::Kind::tab:
            return show_tab(button.number);
        case Button::Kind::sort:
            return sort();
        case Button::Kind::auction:
            return list_at_auction();
        case Button::Kind::row:
            cursor().choose(button.number);
            return ask();
    }
}

void InventoryView::show_tab(int tab) {
    tab_ = tab;
    list_tab();
    play_.sound("menu_move");
}

void InventoryView::sort() {
    guarded("[INV][SORT][WARN]",
            [&] { play_.net.change_character([](Player& me) { sort_inventory_by_slot(me.inventory); }); });
    // Takes in the new order at once instead of at the next update, so that the cursor is put at
    // the top of the sorted list.
    follow_bag();
    cursor().choose(0);
    play_.sound("menu_confirm");
}

void InventoryView::list_at_auction() {
    // The name and the flag are handed over before the auction is shown. Below the needed level
    // the view is still asked for, but without listing at once.
    menu_.item_for_sale = cursor().name();
    menu_.lists_at_once = play_.player().level >= AuctionView::LEVEL;
    menu_.show("auction");
}

// ---- The question ---------------------------------------------------------------------------------------------------

void InventoryView::ask() {
    // Needs a filled list. The place says which stack is meant, and the name lets follow_bag()
    // find it again when the bag changes.
    asked_ = {cursor().name(), listed_.at(static_cast<std::size_t>(cursor().list().chosen()))};
    answer_.reset();
    play_.sound("menu_confirm");
}

bool InventoryView::handle_question(const Event& event, const Pointer& pointer) {
    // Backspace means no. An empty result means that nothing is decided yet, and the event is
    // reported as unhandled.
    const std::optional<bool> yes = newly_pressed(event) == Key::backspace ? false : answer_.handle(event, pointer);
    if (!yes) return false;
    // The question is closed and its place copied before the item is used, so the change in the
    // bag finds no open question.
    const std::size_t place = std::exchange(asked_, std::nullopt)->place;
    if (*yes) use(place);
    return true;
}

// Takes back an open question and returns true; without one it returns false and changes nothing.
bool InventoryView::back() {
    if (!std::exchange(asked_, std::nullopt)) return false;
    play_.sound("menu_cancel");
    return true;
}

void InventoryView::use(std::size_t place) {
    const Item& item = play_.player().inventory.stacks.at(place).item;
    // A material isn't used up: the player is told what it is for, and the bag stays as it is.
    if (lower(item.type) == "material") {
        log_line("[INV][USE][BLOCK] {}", escape_control(item.name));
        return play_.show_party_message(fmt::format("{}: {}.", item.name, use_of(item)));
    }
    // Decided before the change, which may move or remove the stack that the item refers to.
    const bool worn = is_to_be_worn(item);
    std::string news;
    play_.net.change_character(
        [&](Player& me) { news = worn ? wear(me, place, play_.around.paper_doll) : use_up(me, place); });
    if (!news.empty()) play_.show_party_message(std::move(news));
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void InventoryView::draw(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    buttons_.clear();
    // The tabs are drawn before the check for an empty list, so that the player can click to
    // another one.
    draw_tabs(canvas, room);
    if (listed_.empty()) {
        return menu::write(canvas, play_.type.menu, "No items in this tab.", {room.x + INDENT, room.y + 30},
                           menu::PLAIN);
    }
    const StackedItem* pointed = draw_rows(canvas, room, pointer);
    draw_track(canvas, room);
    // The question takes the place of the tooltip while it is open.
    if (asked_) {
        draw_question(canvas, room, pointer);
    } else if (pointed) {
        draw_item_compare_tooltip(canvas, play_, pointed->item, pointer);
    }
}

void InventoryView::draw_tabs(Canvas& canvas, const Rect& room) {
    const Font& font = play_.type.menu_small;
    Point at{room.x + INDENT, room.y - 8};
    for (int tab = 0; tab < TABS; ++tab) {
        const std::string_view label = INV_TAB_LABELS[tab];
        // The pill starts 8 left of the label and is 22 wider, while the next label comes 36 after
        // this one ends. That leaves 14 between two pills.
        const Rect pill{at.x - 8, at.y - 2, font.width(label) + 22, font.height() + 6};
        if (tab == tab_) menu::mark_chosen(canvas, play_, font, pill, {pill.x, at.y + font.height() / 2});
        menu::write(canvas, font, label, at, tab == tab_ ? menu::TEXT : menu::MUTED);
        buttons_.add(pill, {Button::Kind::tab, tab});
        at.x += font.width(label) + 36;
    }
    // The buttons are laid out from right to left, each moving the edge for the next. "SORT" comes
    // first and so keeps its place whether or not the auction button is there.
    int right = std::min(room.x + 592, room.right());
    const auto draw_button = [&](std::string_view text, Button::Kind kind) {
        const Rect label{right - font.width(text), at.y, font.width(text), font.height()};
        menu::write(canvas, font, text, label.at(), {200, 255, 200});
        buttons_.add(label.inset(-4, -2), {kind});
        right = label.x - 14;
    };
    draw_button("SORT", Button::Kind::sort);
    if (play_.player().level >= AuctionView::LEVEL) draw_button("L: AUCTION", Button::Kind::auction);
}

const StackedItem* InventoryView::draw_rows(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    const Font& font = play_.type.menu_small;
    const ListCursor& list = cursor().list();
    const Rect rows{room.x + INDENT, room.y + LIST_TOP, room.w - 2 * INDENT, room.h};
    const StackedItem* pointed = nullptr;
    for (int row = list.first(); row < list.end(); ++row) {
        const StackedItem& stack = stack_in(row);
        const Image& icon = play_.icons.of_item(stack.item);
        const int indent = icon ? icon.width() + 6 : 0;
        const std::string text = row_text(font, stack, rows.w - indent - 20);
        const int width = indent + font.width(text);
        Rect place = list.place(row, rows, pitch_of(play_));
        // A short name still gets a row that can be hit over a width of 240.
        place.w = std::max(width + 8, 240);

        // The mark is hidden while a question is open.
        const bool chosen = row == list.chosen() && !asked_;
        if (chosen) {
            menu::mark_chosen(canvas, play_, font, {place.x - 4, place.y - 2, width + 24, font.height() + 10},
                              {place.x - 6, place.centre().y - 4});
        }
        canvas.draw(icon, place.at() + Point{0, 1});
        menu::write(canvas, font, text, place.at() + Point{indent, 0}, chosen ? menu::TEXT : stack.item.get_color());
        buttons_.add(place, {Button::Kind::row, row});
        if (pointer.on(place)) pointed = &stack;
    }
    return pointed;
}

void InventoryView::draw_question(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    const int shown = cursor().list().end() - cursor().list().first();
    // The question follows the last visible row: three rows with a pitch of 30 put it 47 + 90 =
    // 137 below the top of the room.
    const Point at{room.x + INDENT, room.y + 47 + shown * pitch_of(play_)};
    const std::string name = asked_->name.empty() ? "item" : ellipsize(font, asked_->name, room.w - 100);
    menu::write(canvas, font, fmt::format("Use {}?", name), at, menu::PLAIN);
    answer_.draw(canvas, font,
                 {at.x, at.y + font.line_step() + 8, YesNo::size(font).w, std::max(22, font.line_step() + 6)}, pointer);
}

void InventoryView::draw_track(Canvas& canvas, const Rect& room) {
    // As tall as a full page of rows, even when the tab holds fewer.
    const Rect track{room.right() - 8, room.y + 35, 6, rows_ * pitch_of(play_)};
    canvas.frame(track.inset(-1), WHITE);
    canvas.fill(cursor().list().thumb(track), {180, 220, 255});
}

} // namespace qm
