/*
 * Draws the widgets from the state passed in and remembers nothing, so a screen calls these anew
 * with the current state. Most are a rounded fill, then a frame, then a label, in that order
 * because later calls paint over earlier ones.
 */
#include "ui/widgets.h"

#include <algorithm>

#include "engine/font.h"

namespace qm {

void draw_veil(Canvas& canvas) { canvas.fill(canvas.area(), {4, 10, 26, 175}); }

void draw_dark_panel(Canvas& canvas, const Rect& panel) {
    // A shadow reaching 8 pixels beyond the panel. It lies under the panel too, whose translucent
    // fill lets it through.
    canvas.fill_round(panel.inset(-8), {0, 0, 0, 110}, 16);
    canvas.fill_round(panel, {12, 20, 40, 185}, 12);
    canvas.frame(panel, {255, 255, 255, 100}, 2, 12);
}

void draw_inner_box(Canvas& canvas, const Rect& box) {
    canvas.fill_round(box, {10, 18, 40}, 10);
    canvas.frame(box, {106, 126, 168}, 1, 10);
}

void draw_button(Canvas& canvas, const Font& font, const Rect& button, std::string_view label, WidgetState state) {
    struct Fill {
        Rgb calm, lit;
    };
    constexpr Fill PRIMARY{{22, 40, 120}, {40, 70, 180}}, PLAIN{{28, 28, 28}, {55, 55, 55}};
    const Fill& fill = state.primary ? PRIMARY : PLAIN;
    const int alpha = state.enabled ? 255 : 110;
    // A disabled button keeps the calm colour even under the pointer, and its fill fades less than
    // its edge and label.
    canvas.fill_round(button, Rgba(state.lit && state.enabled ? fill.lit : fill.calm, state.enabled ? 255 : 160), 10);
    canvas.frame(button, {255, 255, 255, alpha}, 2, 10);
    canvas.text_in(font, label, button, {255, 255, 255, alpha});
}

void draw_chip(Canvas& canvas, const Font& font, const Rect& chip, std::string_view label, Rgb colour, bool lit) {
    // A fifth brighter, capped at 255: 100 becomes 120, and 230 would be 276.
    const auto brighter = [lit](int part) { return lit ? std::min(255, part * 6 / 5) : part; };
    canvas.fill_round(chip, {brighter(colour.r), brighter(colour.g), brighter(colour.b)}, 8);
    canvas.frame(chip, {220, 235, 255}, 1, 8);
    canvas.text_in(font, label, chip, {230, 240, 255});
}

void draw_checkbox(Canvas& canvas, const Font& font, const Rect& box, std::string_view label, bool checked, bool lit) {
    // Lit and checked boxes share a fill; the tick tells them apart.
    canvas.fill_round(box, lit || checked ? Rgba(40, 70, 180) : Rgba(28, 28, 28), 6);
    canvas.frame(box, WHITE, 2, 6);
    if (checked) {
        const auto at = [&box](int x, int y) { return PointF{float(box.x + x), float(box.y + y)}; };
        // In a box of 24 by 24 the tick runs from (5, 12) by (11, 18) to (18, 6).
        const PointF tick[] = {at(5, box.h / 2), at(box.w / 2 - 1, box.h - 6), at(box.w - 6, 6)};
        canvas.lines(tick, WHITE, 2);
    }
    canvas.text(font, label, {box.right() + 10, box.centre().y - font.height() / 2},
                lit || checked ? WHITE : Rgba(front::LABEL));
}

} // namespace qm
