/*
 * Surrounds a charging fighter with a glowing sigil at his feet, sparks that circle his body and a
 * label with the turns left. All three depend on Figure::sigil, eased by grown(). The sparks come
 * in two passes with the body drawn between them; both derive the same sparks from the frame's
 * time and the fighter's id, and each pass keeps its own half. Labels are handed one shared list
 * of occupied places, so each has to be placed after the ones it must avoid.
 */
#include "battle_view/charge.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <numbers>

#include "base/numbers.h"
#include "battle_view/frame.h"
#include "battle_view/sigil.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

// Both are compared with the eased growth and not with the raw value: 0.35 is reached when
// Figure::sigil is at about 0.4.
constexpr double UNSEEN = 0.001, LABEL_FROM = 0.35;
constexpr int EDGE = 2; // of the letters
constexpr int SPARKS = 12, LARGEST_SPARK = 3;
constexpr Rgb HALO{255, 190, 255};

// Eases in and out, so growth starts and ends gently: 0.25 becomes about 0.16, 0.5 stays 0.5, and
// 1 stays 1.
double grown(const Figure& figure) { return figure.sigil * figure.sigil * (3 - 2 * figure.sigil); }

// A member's whole square counts, so that all sigils of the party are alike whatever each wears.
Rect extent(const Frame& frame, const Fighter& fighter, const Figure& figure) {
    return (fighter.is_member() ? figure.place : figure.body).cut(frame.canvas.area());
}

// The dot is white and kept by its radius alone; the colour comes later as a tint, so changing
// shades need no new pictures.
Image dot(Canvas& canvas, int radius) {
    return canvas.kept({"spark", {radius}}, [radius] {
        SoftwareCanvas disc({2 * radius, 2 * radius});
        disc.fill_circle({float(radius), float(radius)}, float(radius), WHITE);
        return disc.take();
    });
}

Rgb spark_colour(double band, bool in_front) {
    const auto between = [band](int from, int to) { return std::uint8_t(from + (to - from) * band); };
    return in_front ? Rgb{between(250, 214), between(120, 240), between(237, 255)}
                    : Rgb{between(166, 112), between(74, 110), between(206, 246)};
}

} // namespace

void draw_sigil(const Frame& frame, const Fighter& fighter, const Figure& figure, Point feet) {
    const double growth = grown(figure);
    if (growth <= UNSEEN) return;
    const Rect body = extent(frame, fighter, figure);
    // The seed comes from the id, so a fighter keeps the same one from frame to frame while only
    // the time moves on.
    const Sigil sigil(body.size(), seed_of(fighter.id(), 17), frame.ms);
    const Size size{std::max(1, int(sigil.size().w * growth)), std::max(1, int(sigil.size().h * growth))};

    Rect place = centred(size, feet + Point{0, std::max(2, int(figure.place.h * 0.08))});
    place.x = bound(place.x, 0, frame.layout.screen.w - size.w);
    // The upper edge may rise above the feet by no more than a twentieth of the body's height, so
    // a tall sigil slides down instead of climbing over the figure. With a body 128 high that is 6
    // pixels.
    place.y = bound(std::max(place.y, feet.y - std::max(2, int(body.h * 0.05))), 0, frame.layout.screen.h - size.h);
    frame.canvas.draw_layer(sigil.size(), place, {.blend = Blend::add_rgba, .smooth = true},
                            [&sigil](Canvas& layer) { sigil.paint(layer); });
}

// Sparks are few and far apart, so each is added as a dot of its own: a layer for them would be nearly all empty.
void draw_sparks(const Frame& frame, const Fighter& fighter, const Figure& figure, Sparks which) {
    const double growth = grown(figure);
    if (growth <= UNSEEN) return;
    std::array<Image, LARGEST_SPARK + 1> dots;
    // Index 0 stays empty. Sparks have radius 1 or 2 and a halo is one larger, so LARGEST_SPARK
    // must stay at least 3.
    for (int radius = 1; radius <= LARGEST_SPARK; ++radius) dots[std::size_t(radius)] = dot(frame.canvas, radius);
    const auto add = [&](Point at, std::size_t radius, Rgb colour, int alpha) {
        frame.canvas.draw(dots[radius], centred(dots[radius].size(), at),
                          {.alpha = std::uint8_t(alpha), .blend = Blend::add_rgba, .tint = colour});
    };

    const Rect body = extent(frame, fighter, figure);
    const auto ms = double(frame.ms);
    const double swell = frame.pulse(110), spread = 0.12 + 0.88 * growth;
    // Half the width and half the height of the path. They swell against each other: a body 100 by
    // 100 at full growth gives 56 by 38 at one end and 62 by 34 at the other.
    const int across = std::max(2, int(body.w * (0.56 + 0.06 * swell) * spread));
    const int down = std::max(2, int(body.h * (0.38 - 0.04 * swell) * spread));
    const double start = ms / 205 + double(seed_of(fighter.id(), 13) % 71) * 0.07;
    for (int i = 0; i < SPARKS; ++i) {
        const double phase = start + i * 2 * std::numbers::pi / SPARKS, nearness = std::sin(1.08 * phase);
        const bool in_front = nearness >= 0;
        // Every spark belongs to exactly one pass, by the sign of its nearness. This holds only
        // while both passes see the same frame.ms.
        if (in_front != (which == Sparks::in_front)) continue;
        const double jitter = 1 + 0.18 * std::sin(2.9 * phase + ms / 170 + i);
        const Point at{int(body.x + body.w * 0.5 + std::cos(phase) * across * jitter),
                       int(body.y + body.h * 0.48 + std::sin(1.18 * phase) * down * jitter - 3.6 * nearness)};
        const std::size_t radius = in_front && (i + frame.ms / 150) % 2 == 0 ? 2 : 1;
        // In front the strength runs from 112 up to 228, behind from 46 up to 118. It then shrinks
        // with the growth and is capped at 220.
        const double strength = in_front ? 112 + 116 * nearness : 46 - 72 * nearness;
        const int alpha = bound(int(strength * growth), std::max(2, int(20 * growth)), 220);
        add(at, radius, spark_colour(frame.pulse(260, 2.2 * phase), in_front), alpha);
        if (in_front) add(at, radius + 1, HALO, bound(int(alpha * 0.46), 20, 150));
    }
}

void draw_charge_label(const Frame& frame, const Fighter& fighter, const Figure& figure, int above,
                       std::vector<Rect>& taken) {
    // The charge is read below without another check, so `charges` may be set only while the
    // fighter has one.
    if (!figure.charges || grown(figure) <= LABEL_FROM) return;
    const Font& font = frame.panel_font;
    const std::string label = fmt::format("CHARGE {}", fighter.charge->remaining);
    const Rect body = extent(frame, fighter, figure);
    const int width = font.width(label) + 2 * EDGE, height = font.line_step() + EDGE;
    Rect place{body.centre().x - width / 2, std::min(body.y, above) - font.line_step() - 6, width, height};
    // The label rises above those in its way, from the lowest on.
    std::ranges::sort(taken, std::greater(), &Rect::y);
    // One pass is enough: whatever was passed already starts no higher than `other`, and the label
    // now ends where `other` begins. A label 16 high at 50 meets one at 45 and goes to 29, then
    // meets one at 30 and goes to 14.
    for (const Rect& other : taken) {
        if (!place.cut(other).empty()) place.y = other.y - height;
    }
    taken.push_back(place);
    const Point at{body.centre().x, place.y};
    // The pulsing colour is a tint on white letters, or each of its shades would be a picture of its own.
    frame.canvas.outlined_text(font, label, at, LABEL_EDGE, Align::centre, EDGE, LABEL_EDGE);
    frame.canvas.text(font, label, at, {255, int(176 + 58 * frame.pulse(95)), 255}, Align::centre);
}

} // namespace qm::battle_view
