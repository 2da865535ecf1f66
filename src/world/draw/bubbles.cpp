#include "world/draw/bubbles.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "world/draw/actors.h"

namespace qm {
namespace {

constexpr Rgb USUAL_BUBBLE{24, 44, 112}, USUAL_TEXT{235, 240, 250};
constexpr Rgb LIGHT_TEXT{246, 250, 255}, DARK_TEXT{20, 24, 34};
constexpr double LEAST_CONTRAST = 4.8;
constexpr std::size_t MOST_LINES = 4;
constexpr Point MARGIN{11, 7};
constexpr int LINE_GAP = 2, SCREEN_MARGIN = 6;

// Luminance and contrast as WCAG 2 defines them.
double luminance(Rgb colour) {
    const auto linear = [](int part) {
        const double share = part / 255.0;
        return share <= 0.03928 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(colour.r) + 0.7152 * linear(colour.g) + 0.0722 * linear(colour.b);
}

double contrast(Rgb a, Rgb b) {
    const double one = luminance(a) + 0.05, other = luminance(b) + 0.05;
    return std::max(one, other) / std::min(one, other);
}

Rgba lighter(Rgb colour, int by) {
    return {std::min(255, colour.r + by), std::min(255, colour.g + by), std::min(255, colour.b + by)};
}

std::vector<std::string> lines_of(const Font& font, std::string_view text, int screen_width) {
    std::vector<std::string> lines = wrap_words(font, text, std::clamp(int(screen_width * 0.26), 140, 320));
    if (lines.size() > MOST_LINES) {
        lines.resize(MOST_LINES);
        lines.back() += "...";
    }
    return lines;
}

Size box_size(const Font& font, const std::vector<std::string>& lines) {
    int width = 0;
    for (const std::string& line : lines) width = std::max(width, font.width(line));
    const int height = int(lines.size()) * (font.height() + LINE_GAP) - LINE_GAP;
    return {std::max(56, width + 2 * MARGIN.x), std::max(24, height + 2 * MARGIN.y)};
}

void draw_body(Canvas& canvas, const Rect& box, Point mouth, Rgb colour) {
    const Rgba border = lighter(colour, 64);
    const Rect inner = box.inset(1);
    canvas.fill_round(box.moved(0, 2).inset(-2), {0, 0, 0, 76}, 12);
    canvas.fill_round(box, border, 10);
    canvas.fill_round(inner, colour, 9);
    {
        const Clip band(canvas, {inner.x, inner.y, inner.w, std::max(2, inner.h / 6)});
        canvas.fill_round(inner, lighter(colour, 26), 9);
    }
    const auto x = float(bound(mouth.x, box.x + 10, box.right() - 10)), base = float(box.bottom() - 1);
    // A bubble that the screen's edge has pushed down over its speaker has nothing to point at.
    const auto tip = float(std::min(mouth.y, box.bottom() + 8));
    if (tip <= base) return;
    const PointF tail[] = {{x - 5, base}, {x, tip}, {x + 5, base}};
    canvas.fill_polygon(tail, colour);
    canvas.lines(tail, border);
}

void draw_bubble(const FrameContext& frame, const Font& font, const PlayerFigure& speaker, std::string_view text) {
    const Size screen = frame.canvas.size();
    const int map_tile = frame.document().tile_size();
    const auto enlarged = [&](int pixels) { return int(pixels * frame.view.zoom()); };
    const Point corner = tile_corner(frame, tile_of(*speaker.player), speaker.walker.offset(map_tile));
    const Point mouth{corner.x + frame.view.tile_size() / 2, corner.y - enlarged(26)};

    const std::vector<std::string> lines = lines_of(font, text, screen.w);
    const Size size = box_size(font, lines);
    const int bottom = corner.y - enlarged(std::max(44, map_tile + 14));
    const Rect box{bound(mouth.x - size.w / 2, SCREEN_MARGIN, screen.w - size.w - SCREEN_MARGIN),
                   bound(bottom - size.h, SCREEN_MARGIN, screen.h - size.h - SCREEN_MARGIN), size.w, size.h};

    const Appearance& look = speaker.player->look;
    const Rgb ground = look.chat_bubble_color.value_or(USUAL_BUBBLE);
    const Rgb ink = readable_on(ground, look.chat_text_color.value_or(USUAL_TEXT));
    draw_body(frame.canvas, box, mouth, ground);
    // A black edge would only blot dark letters.
    const int edge = luminance(ink) > luminance(ground) ? 1 : 0;
    Point at = box.at() + MARGIN;
    for (const std::string& line : lines) {
        frame.canvas.outlined_text(font, line, at, ink, Align::left, edge);
        at.y += font.height() + LINE_GAP;
    }
}

} // namespace

Rgb readable_on(Rgb ground, Rgb text) {
    if (contrast(text, ground) >= LEAST_CONTRAST) return text;
    return contrast(LIGHT_TEXT, ground) >= contrast(DARK_TEXT, ground) ? LIGHT_TEXT : DARK_TEXT;
}

void draw_bubbles(const FrameContext& frame) {
    const Font& font = frame.fonts.get(18, Fonts::CHAT_FILE);
    for (const auto& [id, bubble] : frame.scene.overheads.bubbles()) {
        if (const PlayerFigure* speaker = frame.scene.crowd.find(id)) draw_bubble(frame, font, *speaker, bubble.text);
    }
}

} // namespace qm
