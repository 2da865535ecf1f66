/*
 * Lays out and draws the parts of a panel in one pass, keeping nothing between calls. What a
 * caller needs for hit tests comes back as rectangles: the inside and close button of a frame, the
 * places of tabs. The close button and the tabs share one small button, so they look and measure
 * alike. Tooltips are sized by their text first and then placed by the pointer, within the screen.
 */
#include "ui/panel_parts.h"

#include <algorithm>

#include "base/numbers.h"
#include "engine/font.h"

namespace qm {
namespace {

constexpr int MARGIN = 12;

} // namespace

// Leaves 7 pixels at either side of the label and 4 above and below: a label 20 wide in a font 14
// high takes 34 by 22.
Size small_button_size(const Font& font, std::string_view label) { return {font.width(label) + 14, font.height() + 8}; }

void draw_small_button(Canvas& canvas, const Font& font, const Rect& button, std::string_view label, Rgb colour,
                       bool lit) {
    canvas.fill_round(button, lit ? Rgba(84, 84, 98) : Rgba(58, 58, 68), 5);
    canvas.frame(button, colour, 1, 5);
    canvas.text_in(font, label, button, colour);
}

Framed draw_titled_frame(Canvas& canvas, const Font& font, const Rect& panel, std::string_view title,
                         const Pointer& pointer, const FrameOptions& options) {
    draw_glass_panel(canvas, panel, {.header = options.header});
    if (options.veil) draw_panel_veil(canvas, panel);
    canvas.fill({panel.x + 6, panel.y + options.header, panel.w - 12, 1}, menu::DIM);
    const int middle = panel.y + (options.header + 5) / 2; // between the glass's edge and the line

    Framed framed{.inside = {panel.x + MARGIN, panel.y + options.header + 8, panel.w - 2 * MARGIN,
                             panel.h - options.header - 8 - MARGIN}};
    if (options.close_button) {
        // The height follows the header, not the font: a header of 34 gives a button 22 high.
        const Size size{small_button_size(font, "X").w, options.header - 12};
        // Centred half its own width inside the margin, so its right edge meets that of `inside`.
        framed.close = centred(size, {panel.right() - MARGIN - size.w / 2, middle});
        draw_small_button(canvas, font, framed.close, "X", {240, 210, 180}, pointer.on(framed.close));
    }
    // Without the button `close` has no width, and the title may use the whole inside.
    canvas.text(font, ellipsize(font, title, framed.inside.w - framed.close.w),
                {panel.x + options.indent, middle - font.height() / 2}, options.title);
    return framed;
}

std::vector<Rect> draw_tabs(Canvas& canvas, const Font& font, const Rect& room,
                            std::span<const std::string_view> labels, int chosen, const Pointer& pointer) {
    std::vector<Rect> places;
    Point at = room.at();
    for (const std::string_view label : labels) {
        const Size size = small_button_size(font, label);
        // The first tab of a row never wraps, so one wider than the room still gets a place and no
        // row stays empty. In a room 100 wide, tabs of 40 start at 0 and 48; a third would end at
        // 136 and goes below.
        if (at.x > room.x && at.x + size.w > room.right()) at = {room.x, at.y + size.h + 6};
        const Rect tab{at.x, at.y, size.w, size.h};
        // The tab isn't in `places` yet, so the size is its index. With -1 as `chosen` no tab is
        // marked.
        const bool is_chosen = std::ssize(places) == chosen;
        draw_small_button(canvas, font, tab, label, is_chosen ? Rgb{255, 235, 180} : Rgb{180, 180, 190},
                          pointer.on(tab));
        places.push_back(tab);
        at.x = tab.right() + 8;
    }
    return places;
}

void draw_row_box(Canvas& canvas, const Rect& box, bool chosen) {
    canvas.fill(box, chosen ? Rgba(40, 70, 120) : Rgba(24, 28, 40));
    canvas.frame(box, chosen ? Rgba(100, 140, 210) : Rgba(60, 70, 90));
}

void draw_scroll_bar(Canvas& canvas, const Rect& track, const Rect& thumb, Rgb colour) {
    if (thumb.empty()) return;
    const float radius = static_cast<float>(track.w) / 2;
    canvas.fill_round(track, {50, 50, 55}, radius);
    canvas.fill_round(thumb, colour, radius);
}

Rect beside_pointer(Size box, const Pointer& pointer, Size screen) {
    constexpr int EDGE = 10;
    const Point at = pointer.logical() + Point{18, 12};
    // On a screen 800 wide, a box of 200 at a pointer on 700 would start at 718; it is held at
    // 590, which leaves 10 pixels to the edge.
    return {bound(at.x, EDGE, screen.w - box.w - EDGE), bound(at.y, EDGE, screen.h - box.h - EDGE), box.w, box.h};
}

void draw_tooltip(Canvas& canvas, const Font& font, std::span<const TooltipLine> lines, const Pointer& pointer,
                  const TooltipColours& colours) {
    if (lines.empty()) return;
    constexpr int INSIDE = 8;
    const int step = font.height() + 2;
    int widest = 0;
    for (const TooltipLine& line : lines) widest = std::max(widest, font.width(line.text));
    // Three lines in a font 14 high need 3 * 16 + 16 = 64 pixels.
    const Rect box = beside_pointer({widest + 2 * INSIDE, static_cast<int>(lines.size()) * step + 2 * INSIDE}, pointer,
                                    canvas.size());
    canvas.fill_round(box, colours.ground, 6);
    canvas.frame(box, colours.edge, 1, 6);
    Point at = box.at() + Point{INSIDE, INSIDE};
    for (const TooltipLine& line : lines) {
        canvas.text(font, line.text, at, line.colour);
        at.y += step;
    }
}

} // namespace qm
