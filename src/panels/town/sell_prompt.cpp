/*
 * Asks for a number from 1 to what the player holds, and for a yes or no. The slider holds the
 * number, and drawing lays out the two answer buttons afresh, so a click is judged by the places
 * of the last draw. An event that is no answer gives back an empty optional, and the question
 * stays open.
 */
#include "panels/town/sell_prompt.h"

#include <fmt/format.h>

#include <algorithm>

#include "ui/panel_parts.h"
#include "ui/presses.h"

namespace qm {

SellPrompt::SellPrompt(std::string item_name, std::int64_t held) : item_name_(std::move(item_name)), most_(held) {
    limit_to(held);
    slider_.set_value(held);
}

// The limit can fall but not rise again: opened on 10, then told 7 and later 12, most_ goes to 7
// and stays there.
void SellPrompt::limit_to(std::int64_t held) {
    most_ = std::min(most_, held);
    slider_.set_range(1, most_);
}

std::optional<bool> SellPrompt::handle(const Event& event, const Pointer& pointer) {
    // The slider goes first, so a press that it takes can't also count as an answer.
    if (slider_.handle(event, pointer)) return std::nullopt;
    if (is_left_press(event)) return answers_.at(pointer.at, pointer.viewport);
    if (confirms(newly_pressed(event))) return true;

    const Key key = arrow_key(pressed(event));
    if (key == Key::up || key == Key::right) slider_.set_value(quantity() + 1);
    if (key == Key::down || key == Key::left) slider_.set_value(quantity() - 1);
    return std::nullopt;
}

void SellPrompt::draw(Canvas& canvas, const Typefaces& type, const Pointer& pointer) {
    constexpr int MARGIN = 20;
    constexpr Size BUTTON{120, 28};
    const Font& font = type.menu_small;
    const Rect box = centred({560, 200}, canvas.area().centre()), inside = box.inset(MARGIN, 0);
    canvas.fill(canvas.area(), {0, 0, 0, 140});
    draw_titled_frame(canvas, type.menu, box, "How many would you like to sell?", pointer,
                      {.header = 28, .title = menu::MUTED, .close_button = false, .indent = MARGIN, .veil = true});

    const std::string count = fmt::format("{} / {}", quantity(), most_);
    canvas.text(font, ellipsize(font, item_name_, inside.w - font.width(count) - MARGIN), {inside.x, box.y + 60},
                menu::TEXT);
    canvas.text(font, count, {inside.right(), box.y + 60}, WHITE, Align::right);
    slider_.draw(canvas, {box.x + 26, box.y + 92, 508, 12}, {220, 220, 80});

    // Two lines of tips end 150 below the top of the box, which leaves 10 free above the buttons
    // at 160.
    int y = box.y + 150 - 2 * font.line_step();
    for (const char* tips : {"Left/Down: -1   Right/Up: +1", "Enter/Space: confirm   Esc/Backspace: cancel"}) {
        canvas.text(font, tips, {inside.x, y}, {210, 210, 210});
        y += font.line_step();
    }

    answers_.clear();
    for (const bool sells : {false, true}) {
        const Rect button{sells ? inside.right() - BUTTON.w : inside.x, box.y + 160, BUTTON.w, BUTTON.h};
        answers_.add(button, sells);
        draw_pill(canvas, button, {.accent = sells ? menu::ACCENT : menu::DIM, .fill = 90, .border = 180});
        canvas.text_in(font, sells ? "Confirm" : "Cancel", button, menu::TEXT);
    }
}

} // namespace qm
