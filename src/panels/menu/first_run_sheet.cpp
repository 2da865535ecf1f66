/*
 * Greets a new character with a sheet of controls over the dimmed game. Whether it is open isn't
 * stored here: grip() derives it from the time played and a saved option. handle() passes the
 * closing keys and clicks to back(), which sets that option and leaves a message about where to go
 * first.
 */
#include "panels/menu/first_run_sheet.h"

#include "app/client_context.h"
#include "panels/menu/control_tips.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr std::int64_t STILL_NEW = 60; // seconds played

} // namespace

Grip FirstRunSheet::grip() const {
    // Both conditions must hold. Exactly 60 seconds still counts as new, and at 61 the sheet is
    // gone even if nobody closed it.
    const bool due =
        play_.player().time_played <= STILL_NEW && !play_.context.options.is_on(option::INTRO_CONTROLS_SEEN);
    return due ? Grip::modal : Grip::closed;
}

bool FirstRunSheet::handle(const Event& event, const Pointer&) {
    const Key key = newly_pressed(event);
    if (confirms(key) || key == Key::escape || is_left_press(event) || is_right_press(event)) {
        back();
        return true;
    }
    return key == Key::backspace; // which would mean "back"
}

void FirstRunSheet::back() {
    // This is what closes the sheet, since grip() reads the option again at each call.
    play_.context.options.set(option::INTRO_CONTROLS_SEEN, true);
    // Read in the five seconds that a message lasts.
    std::string news;
    for (const auto& [what, role] : {std::pair("Work", "questgiver"), {"Weapons", "weapon_shop"}}) {
        // A role that nobody in this world has is left out of the message; the hint about the
        // skill point is always there.
        const Townsman* one = play_.world.people().with_role(role);
        if (one) news += fmt::format("{}: {}, {}. ", what, one->name, one->way);
    }
    play_.show_party_message(news + "Your first skill point: Menu > Skills.");
}

void FirstRunSheet::draw(Canvas& canvas, const Pointer&) {
    const Size screen = canvas.size();
    // The panel leaves 70 free on each side within its limits: a screen of 800 by 600 gives 660 by
    // 460, one of 1920 by 1080 the maximum of 760 by 560.
    const Rect panel =
        centred({std::clamp(screen.w - 140, 420, 760), std::clamp(screen.h - 140, 320, 560)}, canvas.area().centre());
    canvas.fill(canvas.area(), {0, 0, 0, 170});
    draw_glass_panel(canvas, panel, {.header = 28});
    draw_panel_veil(canvas, panel);

    const Font &title = play_.type.menu, &body = play_.type.menu_small;
    const int left = panel.x + 20, width = panel.w - 40, foot = panel.bottom() - 32;
    menu::write(canvas, title, "Welcome!", {left, panel.y + 12}, menu::HEADING);
    menu::write(canvas, title, "Quick Controls", {left + 160, panel.y + 12}, menu::PLAIN);
    const int y =
        6 + menu::write_wrapped(canvas, body,
                                "Use this quick sheet to get started. You can reopen it anytime from Menu > Controls.",
                                {left, panel.y + 48}, width, body.height() + 4, menu::NOTE);
    // The table gets what remains between the wrapped text and the closing line, less a gap of 6.
    draw_controls_help(canvas, body, body, {left, y, width, foot - 6 - y});
    menu::write(canvas, body, "Press Enter, Space, or Esc to close.", {left, foot}, {200, 200, 200});
}

} // namespace qm
