/*
 * Runs the menu as a list of entries and the view of the one that is shown. The constructor makes
 * one view for each entry in their order, so the same index serves `menu_entries()`, `views_`,
 * `chosen_` and `shown_`. An event goes to the list's pointer handling first, then to the shown
 * view or, without one, to the list's keys. Views change only through `set_view`, which tells the
 * old one that it is closed and the new one that it is opened.
 */
#include "panels/menu/main_menu.h"

#include "base/log.h"
#include "base/text.h"
#include "net/network_client.h"
#include "panels/menu/entries.h"
#include "panels/menu/rows.h"
#include "panels/menu/season_corner.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int VIEW_LEFT = 370, HEADER = 28;
constexpr int ROOM_TOP = HEADER + 12, ROOM_SIDE = 20;

// On a phone the list makes way for the D-pad below it.
Rect list_panel(const Play& play) { return {30, play.mobile ? 8 : 60, 320, MenuEntry::USUAL}; }

// A panel at 370, 60 that is 500 wide and 300 high gives a room at 390, 100 that is 460 wide and
// 260 high.
Rect room_in(const Rect& panel) {
    return {panel.x + ROOM_SIDE, panel.y + ROOM_TOP, panel.w - 2 * ROOM_SIDE, panel.h - ROOM_TOP};
}

void draw_frame(Canvas& canvas, const Rect& panel) {
    draw_glass_panel(canvas, panel, {.header = HEADER});
    draw_panel_veil(canvas, panel);
    canvas.fill({panel.x + 6, panel.y + HEADER, panel.w - 12, 1}, menu::DIM);
}

// The bound is tested first, so callers may ask one past the end. Keys and drawing both stop at
// the first entry that isn't listed, so a listed one behind it would not be reached by them.
bool is_listed(std::size_t entry) { return entry < menu_entries().size() && menu_entries()[entry].listed; }

} // namespace

MainMenu::MainMenu(Play& play, std::function<void()> leave) : Panel(play, "MENU"), leave_(std::move(leave)) {
    for (const MenuEntry& entry : menu_entries()) views_.push_back(entry.make(play, *this));
}

// ---- Opening and closing --------------------------------------------------------------------------------------------

bool MainMenu::fights() const { return play_.net.in_fight() || play_.player().in_combat; }

bool MainMenu::is_locked(std::size_t entry) const { return play_.player().level < menu_entries()[entry].level; }

void MainMenu::open() {
    if (fights()) return;
    open_ = true;
    chosen_ = 0;
}

void MainMenu::close() {
    open_ = false;
    rows_.clear();
    set_view(std::nullopt);
}

std::string MainMenu::page() const {
    if (!shown_) return {};
    const std::string entry(menu_entries()[*shown_].key), within = view().page();
    return within.empty() ? entry : entry + "/" + within;
}

// Goes back one step at a time: within the view if it has a step of its own, then out of the view,
// then out of the menu.
void MainMenu::back() {
    if (shown_ && view().back()) return;
    play_.sound("menu_cancel");
    shown_ ? set_view(std::nullopt) : close();
}

void MainMenu::set_view(std::optional<std::size_t> entry) {
    // The release of a button held in the old view must not be waited for in the new one.
    view_holds_pointer_ = false;
    // `shown_` has its new value before the old view hears that it is closed. Setting the entry
    // that is already shown closes and opens it again.
    if (const auto before = std::exchange(shown_, entry)) views_[*before]->closed();
    if (!shown_) return;
    log_line("[MENU] {}", menu_entries()[*shown_].key);
    view().opened();
}

void MainMenu::show(std::string_view key) {
    for (std::size_t entry = 0; entry < views_.size(); ++entry) {
        if (menu_entries()[entry].key != key) continue;
        // A locked entry only has its view say so, and the view that is open stays. An entry that
        // isn't listed opens without moving the list's choice, and an unknown key does nothing.
        if (is_locked(entry)) return views_[entry]->refused();
        if (is_listed(entry)) chosen_ = entry;
        return set_view(entry);
    }
}

void MainMenu::enter_chosen() {
    if (is_locked(chosen_)) return views_[chosen_]->refused();
    play_.sound("menu_confirm");
    set_view(chosen_);
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool MainMenu::handle(const Event& event, const Pointer& pointer) {
    if (pressed(event) == Key::escape || pressed(event) == Key::app_back) return false; // comes back as `back`
    if (!view_holds_pointer_ && handle_list_pointer(event, pointer)) return true;

    // A mouse press that gets this far is reported as used in the end, even if nothing took it.
    bool used = false;
    if (shown_) {
        // The data may have changed since the last frame, so the view is brought up to date before
        // it handles the event.
        view().update(play_.now(), room_in(view_panel()));
        // This is set before the view handles the press, because the view may switch to another
        // one, and `set_view` must then have the last word. While it is set, the list sees no
        // pointer events, so a drag that strays over the list chooses nothing there.
        if (is_left_press(event)) view_holds_pointer_ = true;
        if (event.kind == Event::Kind::mouse_up && event.button == 1) view_holds_pointer_ = false;
        used = view().handle(event, pointer);
    } else {
        used = handle_list_key(event);
    }
    // Backspace, which closes other panels, means something only to the views that use it.
    return used || pressed(event) == Key::backspace || event.kind == Event::Kind::mouse_down;
}

bool MainMenu::handle_list_key(const Event& event) {
    if (confirms(newly_pressed(event))) {
        enter_chosen();
        return true;
    }
    const int step = menu::step_of(event);
    if (step == 0) return false;
    // At either end the choice stays where it is, but the key is still used and heard.
    if (step < 0 && chosen_ > 0) --chosen_;
    if (step > 0 && is_listed(chosen_ + 1)) ++chosen_;
    play_.sound("menu_move");
    return true;
}

bool MainMenu::handle_list_pointer(const Event& event, const Pointer& pointer) {
    if (event.kind != Event::Kind::mouse_move && event.kind != Event::Kind::mouse_down) return false;
    const std::optional<std::size_t> row = rows_.at(pointer.at, pointer.viewport);
    // Hovering moves the choice, and the sound comes only when the row differs from the one chosen
    // before. The event is then left to the view as well, unless it is a left press no further
    // right than the list's panel.
    if (row && std::exchange(chosen_, *row) != *row) play_.sound("menu_move");
    if (!is_left_press(event) || pointer.logical().x > list_panel(play_).right()) return false;
    if (row) {
        enter_chosen();
    } else if (!play_.mobile) { // a thumb that misses the D-pad wants no such thing
        play_.sound("menu_cancel");
        close();
    }
    return true;
}

// ---- The frame ------------------------------------------------------------------------------------------------------

void MainMenu::update(Tick now) {
    if (open_ && fights()) close();
    // All views listen, whether or not the menu is open.
    for (const auto& each : views_) each->listen(now);
    if (shown_) view().update(now, room_in(view_panel()));
}

// The view is first asked what height it wants in the tallest panel that the screen allows, and
// the panel then shrinks to that. On a screen 800 wide the panel is 420 and its room 380; a view
// that wants 300 gets 340, unless its entry asks for more or the limit is lower.
Rect MainMenu::view_panel() const {
    const Size screen = play_.layout.screen;
    const int top = list_panel(play_).y;
    Rect panel{VIEW_LEFT, top, screen.w - 10 - VIEW_LEFT, std::min(MenuEntry::TALL, screen.h - top - 8)};
    const int wanted = std::max(menu_entries()[*shown_].height, ROOM_TOP + view().wanted_height(room_in(panel)));
    panel.h = std::min(panel.h, wanted);
    return panel;
}

void MainMenu::draw(Canvas& canvas, const Pointer& pointer) {
    canvas.fill(canvas.area(), {0, 0, 0, 160});
    const Rect list = list_panel(play_);
    draw_frame(canvas, list);
    draw_list(canvas);
    draw_season_corner(canvas, play_, list);
    if (shown_) {
        const Rect panel = view_panel();
        const Font& font = play_.type.menu;
        draw_frame(canvas, panel);
        menu::write(canvas, font, upper(menu_entries()[*shown_].words()),
                    {panel.centre().x, panel.y + HEADER / 2 - font.height() / 2}, menu::MUTED, Align::centre);
        view().draw(canvas, room_in(panel), pointer);
    }
    draw_forecast(canvas, play_, list, pointer);
}

void MainMenu::draw_list(Canvas& canvas) {
    const Font& font = play_.type.menu;
    const int pitch = font.line_step() + 8;
    // The click areas are made anew with each drawing, so the pointer is tested against the rows
    // as last drawn.
    rows_.clear();
    for (std::size_t row = 0; is_listed(row); ++row) {
        const MenuEntry& entry = menu_entries()[row];
        const std::string label = upper(entry.words()) + (is_locked(row) ? fmt::format(" (LV{})", entry.level) : "");
        const Point at = list_panel(play_).at() + Point{34, 44 + static_cast<int>(row) * pitch};
        const Rect pill{at.x - 12, at.y - 3, std::min(280, font.width(label) + 28), font.height() + 6};
        if (row == chosen_) menu::mark_chosen(canvas, play_, font, pill, {at.x - 6, at.y + font.height() / 2});
        menu::write(canvas, font, label, at, is_locked(row) ? menu::DIM : row == chosen_ ? menu::TEXT : menu::MUTED);
        // Each area is a full pitch high, so neighbouring rows meet without a gap between them.
        rows_.add({pill.x, at.y - 4, pill.w, pitch}, row);
    }
}

} // namespace qm
