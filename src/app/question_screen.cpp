#include "app/question_screen.h"
#include "ui/presses.h"
#include "ui/widgets.h"

#include <algorithm>

namespace qm {

void QuestionScreen::handle(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::mouse_down && event.button == 1) {
        if (pointer.on(yes_)) give(true);
        if (pointer.on(no_)) give(false);
    }
    if (event.kind != Event::Kind::key_down || event.repeated) return;
    switch (answer_key(event.key)) {
        case Key::enter:
        case Key::keypad_enter:
        case Key::space:
            return give(true);
        case Key::escape:
        case Key::backspace:
        case Key::app_back:
            return give(false);
        default:
            return;
    }
}

void QuestionScreen::draw(Canvas& canvas, const Pointer& pointer) {
    const Typefaces& type = context_.type;
    canvas.fill(canvas.area(), {0, 0, 0, 170});
    const Rect panel = centred({std::clamp(canvas.size().w / 2, 360, 560), 208}, canvas.area().centre());
    canvas.fill_round(panel, {9, 20, 44}, 12);
    canvas.frame(panel, {150, 176, 220}, 2, 12);
    canvas.text(type.title, wording_.title, {panel.x + 18, panel.y + 12}, front::TITLE);
    canvas.fill({panel.x + 16, panel.y + 50, panel.w - 32, 1}, {78, 108, 158});
    canvas.text(type.text, wording_.question, {panel.x + 18, panel.y + 64}, front::LABEL);
    canvas.text(type.small, wording_.keys, {panel.x + 18, panel.y + 98}, front::HINT);

    yes_ = {panel.x + 20, panel.bottom() - 60, (panel.w - 56) / 2, 40};
    no_ = yes_.moved(yes_.w + 16, 0);
    draw_button(canvas, type.text, yes_, wording_.yes, {.lit = pointer.on(yes_), .primary = true});
    draw_button(canvas, type.text, no_, wording_.no, {.lit = pointer.on(no_)});
}

void DeathScreen::handle(const Event& event, const Pointer&) {
    const bool clicked = event.kind == Event::Kind::mouse_down && (event.button == 1 || event.button == 3);
    if (clicked || event.kind == Event::Kind::key_down) give(true);
}

bool DeathScreen::use_finger(const Event& event, const Viewport&) {
    if (event.kind != Event::Kind::finger_move) give(true);
    return true;
}

void DeathScreen::draw(Canvas& canvas, const Pointer&) {
    canvas.clear();
    const Point middle = canvas.area().centre();
    const Font &large = context_.type.title, &small = context_.type.small;
    canvas.text(large, "You have fallen...", {middle.x, middle.y - 20 - large.height() / 2}, {255, 0, 0},
                Align::centre);
    canvas.text(small, "Tap screen or press any key to revive", {middle.x, middle.y + 30 - small.height() / 2}, WHITE,
                Align::centre);
}

} // namespace qm
