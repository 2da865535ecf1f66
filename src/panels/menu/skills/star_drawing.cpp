/*
 * Paints a finished chart from back to front, so that stars cover the lines and star names come on
 * top. A star is a picture which the canvas keeps under its look, radius and state, because its
 * layered discs and rings are costly to paint in each frame; lines, hub and names are drawn
 * directly. Places, boxes and line colours come from the chart as they are.
 */
#include "panels/menu/skills/star_drawing.h"

#include "engine/font.h"
#include "engine/software/software_canvas.h"
#include "panels/menu/rows.h"

namespace qm {
namespace {

using Star = StarChart::Star;

// One beat. A full pulse takes two of them, 480 ms.
constexpr auto PULSE = 240ms;

// The table of these is indexed by the number of a StarLook, so its rows must keep the order of
// that enum.
struct Colours {
    Rgb fill, ring, glow;
    int glow_alpha;
};

struct LabelStyle {
    Rgb fill, border, text, selected_text;
};

// clang-format off
constexpr Colours BY_LOOK[] = {
    {{ 74, 194, 126}, {224, 255, 236}, {102, 248, 170}, 152}, // mastered
    {{ 62, 166, 242}, {204, 240, 255}, { 92, 188, 255}, 146}, // ranked
    {{216, 148,  52}, {255, 236, 182}, {255, 186,  88}, 136}, // affordable
    {{166, 112,  62}, {236, 196, 140}, {220, 156,  90}, 112}, // too dear
    {{ 64,  70,  90}, {130, 142, 176}, { 96, 106, 136},  76}, // locked
    {{ 44,  50,  66}, { 92, 102, 130}, { 86,  96, 124},  56}, // dimmed
};
constexpr LabelStyle TAG  {{14, 22, 40}, {54, 80, 122}, {150, 176, 220}, {188, 214, 255}};
constexpr LabelStyle LABEL{{16, 24, 46}, {62, 84, 124}, {178, 196, 224}, {236, 244, 255}};
// clang-format on

PointF pixel(Point at) { return {float(at.x), float(at.y)}; }
// Half a pixel further both ways, so that a circle lies evenly around the pixel and not around its
// upper left corner.
PointF middle_of(Point at) { return pixel(at) + PointF{0.5f, 0.5f}; }

// Three discs. Each adds what is missing to its own opacity.
void paint_glow(Canvas& canvas, PointF centre, int radius, Rgb colour, int alpha) {
    // Over an opacity b, a disc of opacity a adds only a * (255 - b) / 255, hence the scaling by
    // 255 / (255 - b). For alpha 152 the wanted values are 27, 54 and 88, and the discs are
    // painted with 27, 30 and 43. The widest must come first, since the others count on it beneath
    // them.
    constexpr std::pair<double, double> DISCS[] = {{1, 0.18}, {0.68, 0.36}, {0.44, 0.58}};
    int beneath = 0;
    for (const auto& [size, strength] : DISCS) {
        const int wanted = int(strength * alpha);
        canvas.fill_circle(centre, float(int(size * radius)), {colour, (wanted - beneath) * 255 / (255 - beneath)});
        beneath = wanted;
    }
}

Image paint_star(const Star& star, bool pulse) {
    const Colours& colours = BY_LOOK[static_cast<std::size_t>(star.look)];
    // The outermost ring has the radius r + 8, so 10 leaves a margin around it. The odd side gives
    // the picture a middle pixel: radius 10 makes 41 by 41 with the centre at 20.5.
    const int half = star.radius + 10;
    const auto r = float(star.radius);
    const PointF centre = middle_of({half, half});
    SoftwareCanvas canvas({2 * half + 1, 2 * half + 1});

    const bool shines = star.selected || star.rank > 0 || star.look == StarLook::affordable;
    const int brighter = star.selected ? (pulse ? 78 : 58) : star.hovered ? 42 : 0;
    paint_glow(canvas, centre, star.radius + (shines ? 8 : 6), colours.glow, colours.glow_alpha + brighter);
    if (star.rank > 0) canvas.circle(centre, r + 4, {70, 130, 192});
    if (star.selected) canvas.circle(centre, r + 6, {250, 252, 255});
    if (pulse) canvas.circle(centre, r + 8, {196, 232, 255});
    canvas.circle(centre, r + 3, {22, 30, 46});
    canvas.circle(centre, r + 2, colours.ring, 2);
    canvas.fill_circle(centre, r, colours.fill);
    const auto gleam = float(star.radius / 3);
    canvas.fill_circle(centre - PointF{gleam, gleam}, gleam, {248, 252, 255});
    canvas.fill_circle(centre, float(star.radius / 5), WHITE);
    return canvas.take();
}

Image picture_of(Canvas& canvas, const Star& star, bool pulse) {
    const PictureKey key{"star", {static_cast<int>(star.look), star.radius, star.selected, star.hovered, pulse}};
    return canvas.kept(key, [&] { return paint_star(star, pulse); });
}

void draw_star(Canvas& canvas, const Star& star, const Font& font, Tick now) {
    // Both pictures of a pulsing star are made at once, so that nothing is left to be made in a later frame.
    const Image calm = picture_of(canvas, star, false), beating = star.selected ? picture_of(canvas, star, true) : calm;
    // Even beats show the bright picture: at 500 ms the quotient is 2, while at 300 ms it is 1 and
    // the star is calm. For an unselected star both pictures are the same.
    const Image& picture = now.time_since_epoch() / PULSE % 2 == 0 ? beating : calm;
    canvas.draw(picture, centred(picture.size(), star.at));
    // The number is written over the picture and not into it, so that ranks 2 and 3 can share one.
    if (star.rank == 0) return;
    menu::write(canvas, font, std::to_string(star.rank), {star.at.x + 1, star.at.y - font.height() / 2},
                {245, 245, 245}, Align::centre);
}

void draw_line(Canvas& canvas, const StarChart::Line& line) {
    if (line.bed) canvas.line(pixel(line.from), pixel(line.to), *line.bed, float(line.width + 1));
    canvas.line(pixel(line.from), pixel(line.to), line.colour);
}

void draw_label(Canvas& canvas, const StarChart::Label& label, const Font& font, const LabelStyle& style) {
    canvas.fill_round(label.box, style.fill, 5);
    canvas.frame(label.box, style.border, 1, 5);
    menu::write(canvas, font, label.text, label.at, label.selected ? style.selected_text : style.text);
}

void draw_hub(Canvas& canvas, PointF centre) {
    canvas.circle(centre, 8, {188, 214, 255});
    canvas.fill_circle(centre, 5, {74, 116, 182});
    canvas.fill_circle(centre, 2, {232, 242, 255});
}

} // namespace

void draw_star_chart(Canvas& canvas, const StarChart& chart, const Font& font, Tick now) {
    // Holds until the function returns, and keeps glows near the edge off the outermost pixel of
    // the tree.
    const Clip clip(canvas, chart.outlook.tree.inset(1));
    for (const StarChart::Line& spoke : chart.spokes) draw_line(canvas, spoke);
    for (const StarChart::Line& link : chart.links) draw_line(canvas, link);
    for (const StarChart::Label& tag : chart.tags) draw_label(canvas, tag, font, TAG);
    draw_hub(canvas, middle_of(chart.hub));
    for (const Star& star : chart.stars) draw_star(canvas, star, font, now);
    for (const StarChart::Label& label : chart.labels) draw_label(canvas, label, font, LABEL);
}

} // namespace qm
