/*
 * Asks for yes or no with two buttons. `draw` lists their places anew, and `handle` looks up
 * clicks among those last drawn. Keys either answer at once or move the highlight, and no value
 * means that nothing is decided yet.
 */
#include "ui/yes_no.h"

#include <algorithm>

#include "engine/font.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int GAP = 10;

} // namespace

std::optional<bool> YesNo::handle(const Event& event, const Pointer& pointer) {
    if (is_left_press(event)) return answers_.at(pointer.at, pointer.viewport);
    // Repeats are ignored, so a held key neither answers again nor flips the highlight to and fro.
    const Key key = arrow_key(newly_pressed(event));
    if (key == Key('y') || key == Key('n')) return key == Key('y');
    if (confirms(key)) return lit_;
    if (key == Key::left || key == Key::right || key == Key::up || key == Key::down || key == Key::tab) lit_ = !lit_;
    return std::nullopt;
}

Size YesNo::size(const Font& font) {
    // Both halves take the wider label: widths of 24 and 16 give 2 * 50 + 10 = 110.
    return {2 * (std::max(font.width("Yes"), font.width("No")) + 26) + GAP, std::max(20, font.line_step() + 2)};
}

void YesNo::draw(Canvas& canvas, const Font& font, const Rect& both, const Pointer& pointer) {
    answers_.clear();
    const int width = (both.w - GAP) / 2;
    for (const bool answer : {true, false}) {
        // "No" is placed from the right edge, so an odd pixel goes into the gap.
        const Rect button{answer ? both.x : both.right() - width, both.y, width, both.h};
        const bool lit = answer == lit_;
        canvas.fill_round(button, lit ? Rgba(menu::ACCENT, 120) : Rgba(255, 255, 255, pointer.on(button) ? 56 : 28), 6);
        canvas.frame(button, lit ? Rgba(180, 220, 255, 220) : Rgba(255, 255, 255, 65), 1, 6);
        canvas.outlined_text(font, answer ? "Yes" : "No", button.centre() - Point{0, font.height() / 2}, WHITE,
                             Align::centre);
        answers_.add(button, answer);
    }
}

} // namespace qm
