#include "panels/menu/rows.h"

#include "play/play.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm::menu {

void write(Canvas& canvas, const Font& font, std::string_view text, Point at, Rgb colour, Align align) {
    canvas.outlined_text(font, text, at, colour, align, 1);
}

int write_wrapped(Canvas& canvas, const Font& font, std::string_view text, Point at, int width, int step, Rgb colour) {
    for (const std::string& line : wrap_words(font, text, width)) {
        write(canvas, font, line, at, colour);
        at.y += step;
    }
    return at.y;
}

void mark_chosen(Canvas& canvas, Play& play, const Font& font, const Rect& pill, Point tip) {
    draw_pill(canvas, pill);
    const Image& hand = play.icons.cursor(font);
    canvas.draw(hand, tip - Point{hand.width(), hand.height() / 2});
}

void draw_row(Canvas& canvas, Play& play, std::string_view text, Point at, int width, bool chosen) {
    constexpr int PILL_MARGINS = 28;
    const Font& font = play.type.menu_small;
    const std::string shown = ellipsize(font, text, width - 12);
    if (chosen) {
        const Rect pill{at.x - 6, at.y - 2, std::min(width, font.width(shown) + PILL_MARGINS), font.height() + 6};
        mark_chosen(canvas, play, font, pill, {pill.x, at.y + font.height() / 2});
    }
    write(canvas, font, shown, at, chosen ? TEXT : MUTED);
}

int row_pitch(const Play& play) { return play.type.menu_small.line_step() + 6; }

int step_of(const Event& event) {
    const Key key = arrow_key(pressed(event));
    return key == Key::up ? -1 : key == Key::down ? 1 : 0;
}

bool move_in_list(ListCursor& cursor, int count, const Event& event) {
    const int page = cursor.end() - cursor.first();
    int by = event.kind == Event::Kind::wheel ? -event.steps.y : step_of(event);
    if (pressed(event) == Key::page_up) by = -page;
    if (pressed(event) == Key::page_down) by = page;
    if (pressed(event) == Key::home) by = -count;
    if (pressed(event) == Key::end) by = count;
    cursor.choose(cursor.chosen() + by);
    return by != 0;
}

} // namespace qm::menu
