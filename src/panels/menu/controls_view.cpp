/*
 * Shows the help for keys and buttons on two tabs and switches between them. handle() takes a
 * click or one of the paging keys, draw() paints the open tab, and draw_tabs() records where the
 * tabs lie. Clicks are looked up in those recorded areas, so a tab can be hit only after it has
 * been drawn.
 */
#include "panels/menu/controls_view.h"

#include "panels/menu/control_tips.h"
#include "panels/menu/entries.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {

bool ControlsView::handle(const Event& event, const Pointer& pointer) {
    const Key key = arrow_key(pressed(event));
    std::optional<Tab> wanted;
    if (is_left_press(event)) wanted = tabs_.at(pointer.at, pointer.viewport);
    if (key == Key::left || key == Key::right || key == Key::tab || key == Key::page_up || key == Key::page_down) {
        // With just two tabs, each of these keys leads to the other one, whatever its direction.
        wanted = tab_ == Tab::general ? Tab::controller : Tab::general;
    }
    // The exchange stores the new tab and yields the old one in a single step. A click on the tab
    // that is already open makes no sound but still counts as handled.
    if (wanted && std::exchange(tab_, *wanted) != *wanted) play_.sound("menu_move");
    return wanted.has_value();
}

int ControlsView::wanted_height(const Rect&) const { return tab_ == Tab::general ? MenuEntry::TALL : 0; }

void ControlsView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    menu::write(canvas, font, "Controls", room.at(), menu::HEADING);
    int y = draw_tabs(canvas, {room.x, room.y + 24});
    if (tab_ == Tab::controller) return controller_.draw(canvas, {room.x, y, room.w, room.bottom() - 28 - y});
    y = menu::write_wrapped(canvas, font, "Quick reference for movement, menus, chat, and player list.", {room.x, y},
                            room.w, 22, menu::NOTE);
    draw_controls_help(canvas, font, play_.type.menu_small, {room.x, y, room.w, room.bottom() - 10 - y});
}

int ControlsView::draw_tabs(Canvas& canvas, Point at) {
    constexpr int GAP = 10, INSET = 14;
    const Font& font = play_.type.menu_small;
    const int height = font.line_step() + 10;
    tabs_.clear();
    for (const auto& [tab, label] : {std::pair{Tab::general, "General"}, {Tab::controller, "Controller"}}) {
        // The label's width plus 14 on each side, but at least 108: a label of 60 gives 88 and so
        // 108, one of 90 gives 118.
        const Rect place{at.x, at.y, std::max(108, font.width(label) + 2 * INSET), height};
        draw_pill(canvas, place, {.accent = tab == tab_ ? Rgb{120, 190, 250} : Rgb{92, 118, 156}});
        menu::write(canvas, font, label, at + Point{INSET, 4}, tab == tab_ ? Rgb{255, 247, 170} : Rgb{220, 230, 250});
        tabs_.add(place, tab);
        at.x = place.right() + GAP;
    }
    return at.y + height + GAP;
}

} // namespace qm
