#include "panels/menu/rows.h"

#include "play/play.h"
#include "ui/panel_parts.h"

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

int draw_list(Canvas& canvas, Play& play, const ListCursor& cursor, const Rect& place,
              const std::function<std::string(int row)>& text_of) {
    constexpr int INDENT = 20, BAR_WIDTH = 6;
    int y = place.y;
    for (int row = cursor.first(); row < cursor.end(); ++row) {
        draw_row(canvas, play, text_of(row), {place.x + INDENT, y}, place.w - 2 * INDENT, row == cursor.chosen());
        y += row_pitch(play);
    }
    const Rect track{place.right() - BAR_WIDTH, place.y, BAR_WIDTH, y - place.y};
    draw_scroll_bar(canvas, track, cursor.thumb(track), {180, 220, 255});
    return y;
}

std::vector<Rect> places_of_buttons(const Play& play, const std::vector<std::string_view>& labels, const Rect& room) {
    constexpr int GAP = 6;
    const Font& font = play.type.menu_small;
    const int height = font.height() + (play.mobile ? 22 : 10); // to suit a thumb
    const int right = play.layout.beside_thumb(room.right());
    std::vector<Rect> places;
    Point at = room.at();
    for (const std::string_view label : labels) {
        const int width = font.width(label) + 20;
        if (at.x > room.x && at.x + width > right) at = {room.x, at.y + height + GAP};
        places.push_back({at.x, at.y, width, height});
        at.x += width + GAP;
    }
    return places;
}

void draw_button(Canvas& canvas, const Play& play, std::string_view label, const Rect& place, bool lit, Rgb colour) {
    draw_pill(canvas, place, {.fill = lit ? 110 : 30, .border = lit ? 220 : 110});
    canvas.text_in(play.type.menu_small, label, place, colour);
}

} // namespace qm::menu
