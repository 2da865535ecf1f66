/*
 * Draws the worn gear as labelled cells and lets the player choose one and take its item off.
 * draw() records the area of each cell for the clicks that handle() looks up. handle() turns keys
 * into a new chosen cell by way of neighbour(), or into take_off(), which changes the character
 * through the network client and reports the outcome.
 */
#include "panels/menu/gear_grid.h"

#include <fmt/format.h>

#include "base/log.h"
#include "characters/equipment.h"
#include "net/network_client.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

Rgb colour_of(const std::optional<Item>& item) {
    if (!item) return {150, 150, 150};
    // The plain colour on an item that isn't "common" is taken as a rarity without a colour of its
    // own, and is replaced by a light grey.
    const bool known_rarity = item->rarity == "common" || item->get_color() != menu::PLAIN;
    return known_rarity ? item->get_color() : Rgb{200, 200, 200};
}

} // namespace

bool GearGrid::handle(const Event& event, const Pointer& pointer) {
    const Key key = arrow_key(pressed(event)), anew = newly_pressed(event);
    if (const auto clicked = is_left_press(event) ? places_.at(pointer.at, pointer.viewport) : std::nullopt) {
        choose(*clicked);
    } else if (key == Key::home || key == Key::end) {
        choose(key == Key::home ? 0 : count() - 1);
    } else if (neighbour(key) != chosen_) {
        // neighbour() returns the chosen cell for other keys and at the edge of the grid, so a
        // difference means a real move. An arrow that leads nowhere is left unhandled.
        choose(neighbour(key));
    } else if (confirms(anew) || anew == Key('u') || anew == Key::del) {
        take_off();
    } else {
        return false;
    }
    return true;
}

// The cell to which a key leads: the chosen one itself where the grid ends.
int GearGrid::neighbour(Key key) const {
    // Cells run from left to right, then down, so odd numbers are on the right. With five cells,
    // down from 3 would lead to 5, which doesn't exist, and the choice stays at 3.
    const bool on_the_right = chosen_ % 2 == 1;
    int cell = chosen_;
    if (key == Key::up) cell -= 2;
    if (key == Key::down) cell += 2;
    if (key == Key::left && on_the_right) --cell;
    if (key == Key::right && !on_the_right) ++cell;
    return cell >= 0 && cell < count() ? cell : chosen_;
}

void GearGrid::choose(int cell) {
    chosen_ = cell;
    play_.sound("menu_move");
}

void GearGrid::take_off() {
    const GearSlot slot = cells_[static_cast<std::size_t>(chosen_)].slot;
    log_line("[{}] unequip requested -> {}", is_vanity(slot) ? "VANITY" : "STATUS", gear_slot_name(slot));
    GearChange change{};
    try {
        // The outcome is written to a local by reference and read just below, so the change has to
        // run before this call returns.
        play_.net.change_character([&](Player& me) { change = unequip_slot(me, slot); });
    } catch (const std::exception& error) {
        // An exception becomes a change that wasn't done, so the player gets a message and the
        // cancel sound like after any other refusal.
        change = {false, fmt::format("Failed to unequip {}: {}", gear_slot_name(slot), error.what())};
    }
    play_.show_party_message(change.text);
    play_.sound(change.done ? "menu_confirm" : "menu_cancel");
}

void GearGrid::draw(Canvas& canvas, Point at, int width) {
    const int column = width / 2;
    places_.clear();
    for (int index = 0; index < count(); ++index) {
        const Cell& cell = cells_[static_cast<std::size_t>(index)];
        const std::optional<Item>& item = play_.player().gear[cell.slot];
        const Image& icon = play_.icons.get_menu_icon(std::string(cell.icon));
        // Without an icon the text moves to the left edge and gains the room.
        const int indent = icon ? icon.width() + 6 : 0, room = column - 24 - indent;
        const std::string whole = fmt::format("{}: {}", cell.label, item ? item->name : "Empty");
        // Smaller letters are better than half a name.
        const Font& font = play_.type.menu.width(whole) <= room ? play_.type.menu : play_.type.menu_small;
        const std::string text = ellipsize(font, whole, room);

        const Point corner = at + Point{menu::ROOM_FOR_HAND + index % 2 * column, index / 2 * PITCH};
        const int line = play_.type.menu.height();
        // At least 120 wide, but always 12 short of the column so that neighbours don't touch. In
        // a column of 200, an indent of 22 and a text of 130 give 168; a text of 170 is held to
        // 188.
        const Rect place{corner.x - 4, corner.y - 5,
                         std::min(std::max(120, indent + font.width(text) + 16), column - 12), std::max(line + 6, 20)};
        places_.add(place, index);
        if (index == chosen_) {
            menu::mark_chosen(canvas, play_, play_.type.menu_small, place, {place.x - 2, place.centre().y});
        }
        canvas.draw(icon, corner - Point{0, 2});
        // Smaller letters are centred on the height of the usual ones, so both kinds line up with
        // the icons.
        menu::write(canvas, font, text, corner + Point{indent, (line - font.height()) / 2},
                    index == chosen_ ? menu::TEXT : colour_of(item));
    }
}

} // namespace qm
