/*
 * Holds what the screens for making a character share: their frame, the turning and placing of
 * figures, and the test for held answer keys. The functions keep no state; time, place and pose
 * come from the caller.
 */
#include "front/creation_frame.h"

#include <algorithm>

#include "figures/actor_sheet.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm {

Rect draw_creation_frame(Canvas& canvas, const Typefaces& type, std::string_view title, std::string_view subtitle) {
    draw_veil(canvas);
    const Size size = canvas.size();
    // 4 and 6 percent of the canvas, but at least 24: 1000 by 500 leaves margins of 40 and 30.
    const Rect panel = canvas.area().inset(std::max(24, size.w * 4 / 100), std::max(24, size.h * 6 / 100));
    draw_dark_panel(canvas, panel);
    canvas.text(type.title, title, {panel.x + 24, panel.y + 14}, front::TITLE);
    canvas.text(type.small, subtitle, {panel.x + 24, panel.y + 50}, front::NOTE);
    return panel;
}

Pose turning(Tick::duration shown) {
    constexpr Direction ROUND[] = {Direction::down, Direction::right, Direction::up, Direction::left};
    // A quarter turn each 300 ms: after 700 ms the index is 2, and the figure looks up. A negative
    // time would give a negative index.
    return {.facing = ROUND[shown / 300ms % 4]};
}

// Rounds down to whole multiples of SIDE, but never below one, so in a smaller box the figure
// sticks out.
int figure_side(const Rect& box) { return std::max(1, std::min(box.w, box.h) / ActorSheet::SIDE) * ActorSheet::SIDE; }

void draw_figure(Canvas& canvas, const ActorLook& look, const Rect& box, const Pose& pose) {
    const Clip clip(canvas, box);
    look.draw(canvas, centred({figure_side(box), figure_side(box)}, box.centre()), pose);
}

void draw_head(Canvas& canvas, const ActorLook& look, const Rect& box, const Pose& pose) {
    constexpr int SIDE = 2 * ActorSheet::SIDE, HEAD = 44; // the middle of the head, from the top
    // Cuts off the body, as the figure is usually larger than the box.
    const Clip clip(canvas, box);
    look.draw(canvas, Rect{box.centre().x - SIDE / 2, box.centre().y - HEAD, SIDE, SIDE}, pose);
}

bool repeats_answer(const Event& event) {
    const Key key = answer_key(event.key);
    return event.repeated && (key == Key::enter || key == Key::keypad_enter || key == Key::space ||
                              key == Key::escape || key == Key::backspace || key == Key::app_back);
}

} // namespace qm
