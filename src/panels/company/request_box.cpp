/*
 * Asks a yes-or-no question in a box and passes the reply to the deriving class. That class calls
 * lay_out() in each frame, which fits the texts and finds the place; draw() paints the result and
 * records where the two buttons are. handle() turns a click or a key into a yes or no, and
 * decide() hands it to answer().
 */
#include "panels/company/request_box.h"

#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int HEADER = 26, HEIGHT = 140, LEAST_WIDTH = 320, MARGIN = 14;

} // namespace

Grip RequestBox::grip() const { return question().empty() || play_.layout.modal ? Grip::closed : Grip::fixture; }

void RequestBox::decide(bool accepted) {
    answers_.clear(); // on the next question nothing can be clicked before it was drawn
    answer(accepted);
}

bool RequestBox::handle(const Event& event, const Pointer& pointer) {
    std::optional<bool> accepted;
    const Key key = newly_pressed(event);
    // Such a press sets no answer, so handle() returns false and leaves the event to others.
    const bool is_of_phone = play_.mobile && key == Key::escape; // a round button, or Back
    // A click beside both buttons gives no value and isn't used up.
    if (is_left_press(event)) accepted = answers_.at(pointer.at, pointer.viewport);
    if (key == Key('y')) accepted = true;
    if (key == Key('n') || (cancels(key) && !is_of_phone)) accepted = false;
    if (accepted) decide(*accepted);
    return accepted.has_value();
}

void RequestBox::lay_out(std::string_view question, std::string_view hint) {
    Layout& around = play_.layout;
    const Font& font = play_.type.menu;
    // The question is cut before the width is taken from it. On a screen 800 wide it gets at most
    // 740 pixels and the box 780, which leaves 10 on either side.
    question_ = ellipsize(font, question, around.screen.w - 60);
    const int width = std::max(LEAST_WIDTH, font.width(question_) + 40);
    hint_ = wrap_words(play_.type.menu_small, hint, width - 2 * MARGIN);

    // A notice would hide who is asking.
    panel_ = {(around.screen.w - width) / 2, around.below_notices(30), width, HEIGHT};
    // On a phone the chat has its place here.
    const int beside_chat = around.chat.right() + 6;
    // The box moves aside when it would cover the chat, but stays centred if it would then run off
    // the right edge.
    if (!panel_.cut(around.chat).empty() && beside_chat + width <= around.screen.w) panel_.x = beside_chat;
    around.request_bottom = panel_.bottom();
}

void RequestBox::draw(Canvas& canvas, const Pointer&) {
    const Font &font = play_.type.menu, &small = play_.type.menu_small;
    const int middle = panel_.centre().x;
    draw_glass_panel(canvas, panel_, {.header = HEADER, .line = true});
    canvas.text(font, question_, {middle, panel_.y + std::max(4, (HEADER - font.height()) / 2)}, WHITE, Align::centre);
    int y = panel_.y + HEADER + 10;
    for (const std::string& line : hint_) {
        canvas.text(small, line, {middle, y}, menu::MUTED, Align::centre);
        y += small.line_step() + 2;
    }

    answers_.clear();
    const auto button = [&](bool answer, std::string_view label, int x, Rgb fill) {
        const Rect place{x, panel_.y + 92, 110, 30};
        canvas.fill_round(place, fill, 6);
        canvas.frame(place, {200, 200, 200}, 1, 6);
        canvas.text_in(small, label, place, WHITE);
        answers_.add(place, answer);
    };
    // The buttons are 110 wide, so they end and begin 10 pixels from the middle.
    button(true, "Accept", middle - 120, {40, 140, 60});
    button(false, "Decline", middle + 10, {140, 40, 40});
}

} // namespace qm
