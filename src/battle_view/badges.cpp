/*
 * Draws a fighter's two barrier values as small shields side by side. Each shield is painted once
 * for its kind, number and font size and kept by the canvas, so a later frame with the same values
 * only copies it. The pair is then centred under the fighter and pushed back inside the scene
 * where it would stick out.
 */
#include "battle_view/badges.h"

#include "base/numbers.h"
#include "battle/balance.h"
#include "battle_view/frame.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

constexpr double SHIELD_VALUE_TEXT_SCALE = 0.72;
constexpr int GAP = 6, BELOW_THE_FEET = 6;
constexpr Rgb NUMBER_EDGE{10, 12, 18};

struct Paint {
    Rgb fill, edge;
};
// The look of one barrier: which field of `Barriers` it reads, its colours while points are left
// and when they are spent, and the colour of the number.
struct Kind {
    std::int64_t Barriers::*points;
    Paint whole, spent;
    Rgb number;
};
constexpr Kind KINDS[] = {
    {&Barriers::physical, {{162, 48, 60}, {255, 196, 206}}, {{62, 38, 42}, {148, 112, 120}}, {255, 240, 244}},
    {&Barriers::magic, {{56, 100, 182}, {198, 230, 255}}, {{34, 50, 78}, {108, 134, 160}}, {236, 246, 255}},
};

PointF at(int x, int y) { return {float(x), float(y)}; }

void paint_shield(Canvas& canvas, Size size, const Paint& paint) {
    const int w = size.w, h = size.h, shoulder = int(h * 0.45);
    const PointF shield[] = {at(3, 0), at(w - 3, 0), at(w, shoulder), at(w / 2, h), at(0, shoulder)};
    std::array<PointF, std::size(shield)> inside;
    // The filling is moved by half a pixel against the outline, which keeps to the whole-number
    // corners.
    std::ranges::transform(shield, inside.begin(), [](PointF corner) { return corner + PointF{0.5f, 0.5f}; });
    canvas.fill_polygon(inside, paint.fill);
    canvas.lines(shield, paint.edge, 1, true);

    // The lower limits of 2 keep the gloss from collapsing on a very low shield.
    const int dip = std::max(2, int(h * 0.2));
    const PointF gloss[] = {at(4, 1), at(w - 3, 1), at(w - 7, dip + 1), at(w / 2, std::max(2, int(h * 0.3)) + 1),
                            at(8, dip + 1)};
    canvas.fill_polygon(gloss, {255, 255, 255, 82});
    canvas.line(at(6, int(h * 0.36)), at(w - 6, int(h * 0.36)), {255, 255, 255, 100});
    canvas.line(at(6, int(h * 0.58)), at(w - 6, int(h * 0.58)), {0, 0, 0, 52});
}

// The picture is one pixel wider and higher than the badge counts for: the badge's outline runs through the far
// corners.
Image make_badge(const Font& font, const Kind& kind, int points) {
    const Image text = font.picture(std::to_string(points));
    const auto small = [](int length) { return int(round_even(length * SHIELD_VALUE_TEXT_SCALE)); };
    const Image number = scaled(text, {small(text.width()), small(text.height())}, Scaling::smooth);
    const int side = std::max(14, font.line_step() + 2);
    // The badge grows with the font and, for long numbers, with the text. A line step of 20 makes
    // `side` 22, so the badge is at least 28 wide and 24 high; a number more than 18 wide widens
    // it.
    const Size size{std::max(side + 6, number.width() + 10), int(side * 1.1)};

    SoftwareCanvas badge({size.w + 1, size.h + 1});
    paint_shield(badge, size, points > 0 ? kind.whole : kind.spent);
    const Point corner{(size.w - number.width()) / 2, (size.h - number.height()) / 2};
    // Four dark copies, each a pixel off to one side, make the number's edge. The coloured one
    // must come last to lie on top of them.
    for (const Point step : {Point{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
        badge.draw(number, corner + step, {.tint = NUMBER_EDGE});
    badge.draw(number, corner, {.tint = kind.number});
    return badge.take();
}

// An enemy's badges stand under his visible body, a member's under his square.
Point anchor_of(const Fighter& fighter, const Figure& figure) {
    const Rect& place = figure.place;
    if (fighter.is_member()) return {place.centre().x, place.bottom()};
    // The visible body may lie far to one side or high up in its square, so the anchor is held in
    // the middle 70 percent of the width and at least 35 percent down. In a square 200 wide at x
    // 100, it stays between 130 and 270.
    return {bound(figure.body.centre().x, place.x + int(place.w * 0.15), place.x + int(place.w * 0.85)),
            std::max(figure.body.bottom(), place.y + int(place.h * 0.35))};
}

} // namespace

void draw_badges(const Frame& frame, const Fighter& fighter, const Figure& figure) {
    if (!fighter->is_alive()) return;
    const auto badge_of = [&](int number) {
        const Kind& kind = KINDS[number];
        // Bounded while still 64 bits wide, before it is narrowed to int. Negative points show as
        // 0 and so get the spent colours.
        const int points = int(bound<std::int64_t>(fighter->barriers.*kind.points, 0, balance::MOST_COUNT));
        return frame.canvas.kept({"barrier badge", {number, points, frame.panel_font.size()}},
                                 [&] { return make_badge(frame.panel_font, kind, points); });
    };
    const Image physical = badge_of(0), magic = badge_of(1);
    // Each picture counts one pixel less than its width, for the outline. Two badges that count 28
    // make a pair 62 wide, and the second starts 34 after the first.
    const Size pair{physical.width() - 1 + GAP + magic.width() - 1, physical.height() - 1};
    const Point anchor = anchor_of(fighter, figure);
    const Point corner{bound(anchor.x - pair.w / 2, 4, frame.layout.screen.w - pair.w - 4),
                       bound(anchor.y + BELOW_THE_FEET, 2, frame.layout.bottom - pair.h - 2)};
    frame.canvas.draw(physical, corner);
    frame.canvas.draw(magic, corner + Point{physical.width() - 1 + GAP, 0});
}

} // namespace qm::battle_view
