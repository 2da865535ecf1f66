/*
 * Turns clicks, keys and touches into one bool, handed over through give. For a question, draw
 * lays out the two buttons and keeps their rectangles, and handle tests clicks against those of
 * the last drawing, so what is clicked is what was seen. The screen after a defeat has no buttons
 * and only ever answers true.
 */
#include "app/question_screen.h"
#include "ui/presses.h"

#include <algorithm>

namespace qm {

void QuestionScreen::handle(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::mouse_down && event.button == 1) {
        if (pointer.on(yes_)) give(true);
        if (pointer.on(no_)) give(false);
    }
    // A key still held down from before the question came up repeats, and must not answer it.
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
    const auto font = [this](int size) -> const Font& { return context_.fonts.get(size); };
    canvas.fill(canvas.area(), {0, 0, 0, 170});
    // Half the canvas, within limits: 1000 wide gives a panel of 500, and 640 gives 360 instead of
    // 320.
    const Rect panel = centred({std::clamp(canvas.size().w / 2, 360, 560), 208}, canvas.area().centre());
    canvas.fill_round(panel, {9, 20, 44}, 12);
    canvas.frame(panel, {150, 176, 220}, 2, 12);
    canvas.text(font(34), wording_.title, panel.at() + Point{16, 14}, {240, 246, 255});
    canvas.fill({panel.x + 16, panel.y + 50, panel.w - 31, 1}, {78, 108, 158});
    canvas.text(font(26), wording_.question, panel.at() + Point{16, 68}, {230, 238, 252});
    canvas.text(font(20), wording_.keys, panel.at() + Point{16, 102}, {184, 200, 230});

    const auto button = [&](const Rect& place, std::string_view label, Rgb calm, Rgb lit) {
        canvas.fill_round(place, pointer.on(place) ? lit : calm, 8);
        canvas.frame(place, WHITE, 1, 8);
        canvas.text_in(font(28), label, place, WHITE);
    };
    // In a panel of 500 each button is 214 wide; from the panel's left edge the first begins at 20
    // and the second at 250.
    yes_ = {panel.x + 20, panel.bottom() - 56, (panel.w - 72) / 2, 40};
    no_ = yes_.moved(yes_.w + 16, 0);
    button(yes_, wording_.yes, {22, 50, 120}, {34, 86, 180});
    button(no_, wording_.no, {48, 56, 70}, {70, 78, 92});
}

void DeathScreen::handle(const Event& event, const Pointer&) {
    const bool clicked = event.kind == Event::Kind::mouse_down && (event.button == 1 || event.button == 3);
    if (clicked || event.kind == Event::Kind::key_down) give(true);
}

// Every finger event is used up here, but a mere move gives no answer.
bool DeathScreen::use_finger(const Event& event, const Viewport&) {
    if (event.kind != Event::Kind::finger_move) give(true);
    return true;
}

void DeathScreen::draw(Canvas& canvas, const Pointer&) {
    // Wipes the picture, where the question only darkens it.
    canvas.clear();
    const Point middle = canvas.area().centre();
    const Font &large = context_.type.title, &small = context_.type.small;
    canvas.text(large, "You have fallen...", {middle.x, middle.y - 20 - large.height() / 2}, {255, 0, 0},
                Align::centre);
    canvas.text(small, "Tap screen or press any key to revive", {middle.x, middle.y + 30 - small.height() / 2}, WHITE,
                Align::centre);
}

} // namespace qm
