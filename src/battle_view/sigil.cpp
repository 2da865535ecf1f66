/*
 * Paints one moment of a turning magic circle, seen flat on the ground, from rings, figures,
 * moons, sparks and lightning. The constructor turns the time into two waves and two opposite
 * rotations and fits the ellipse to the body; the painting methods only read these. The same body,
 * seed and time thus give the same picture, and nothing carries over from one moment to the next.
 * Shapes are placed by an angle and by shares of the two radii, measured from the middle of a
 * layer of the sigil's size.
 */
#include "battle_view/sigil.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "base/numbers.h"

namespace qm::battle_view {
namespace {

using std::numbers::pi;

// Shapes name a pixel; discs are placed between pixels.
PointF middle_of(PointF pixel) { return pixel + PointF{0.5f, 0.5f}; }
// Cuts towards zero to whole pixels, so slow turns move in steps of a pixel.
PointF pixel_at(double x, double y) { return {float(int(x)), float(int(y))}; }

} // namespace

Sigil::Sigil(Size body, std::int64_t seed, std::int64_t ms)
    : body_(body),
      seed_(seed),
      ms_(double(ms)),
      quick_(0.5 + 0.5 * std::sin(ms_ / 95)),
      slow_(0.5 + 0.5 * std::sin(ms_ / 220)),
      forward_(ms_ / 520),
      against_(-ms_ / 760) {
    const int across = std::max(10, int(body.w * 0.74));
    const int down = bound(int(body.h * 0.08), 6, int(across * 0.16));
    // Leaves room for shapes beyond the radii, such as the small moons at 1.24. A body of 120 by
    // 160 has radii of 88 and 12 and a layer of 254 by 54. The size is always even, so its half is
    // a whole pixel.
    size_ = {2 * (int(across * 1.34) + 8) + 4, 2 * (int(down * 1.45) + 8) + 4};
    middle_ = {size_.w / 2, size_.h / 2};
    radius_ = {across, down};
}

// Angle 0 points right, and growing angles turn clockwise, since y grows downwards. `across` and
// `down` are shares of the radii, with 1 on the ellipse itself.
PointF Sigil::point(double angle, double across, double down) const {
    return pixel_at(middle_.x + std::cos(angle) * radius_.x * across, middle_.y + std::sin(angle) * radius_.y * down);
}

Rect Sigil::oval(double across, double down) const {
    // Doubling the half after it is cut keeps width and height even, and the 1 keeps tiny ovals
    // from vanishing.
    return centred({2 * std::max(1, int(radius_.x * across)), 2 * std::max(1, int(radius_.y * down))}, middle_);
}

void Sigil::polygon(Canvas& layer, int corners, double start, double across, double down, Rgba colour,
                    float width) const {
    std::vector<PointF> points(std::size_t(corners), PointF{});
    for (int k = 0; k < corners; ++k) points[std::size_t(k)] = point(start + k * 2 * pi / corners, across, down);
    layer.lines(points, colour, width, true);
}

// Later parts lie over earlier ones, so the rings with their filled ground must come first.
void Sigil::paint(Canvas& layer) const {
    paint_rings(layer);
    paint_figures(layer);
    paint_moons(layer);
    paint_sparks(layer);
    paint_lightning(layer);
}

void Sigil::paint_rings(Canvas& layer) const {
    layer.fill_ellipse(oval(0.78, 0.6), slow({160, 82, 232}, 22, 16));
    layer.ellipse(oval(1.22, 1.16), quick({246, 224, 255}, 126, 58), 2);
    layer.ellipse(oval(1.1, 1.06), slow({214, 166, 255}, 112, 52));
    layer.ellipse(oval(0.84, 0.8), quick({196, 132, 246}, 98, 44));
    for (int i = 0; i < 24; ++i) {
        // Ticks are 15 degrees apart, and a rune stands halfway to the next tick.
        const double tick = forward_ + i * 2 * pi / 24, rune = tick + pi / 24;
        layer.line(point(tick, 1.19, 1.14), point(tick, 1.1, 1.05), slow({206, 148, 250}, 84, 42));
        // Every second tick gets a rune, so there are 12, each of two strokes that meet at `bend`.
        if (i % 2 != 0) continue;
        const PointF bend = point(rune, 1.125, 1.07);
        layer.line(point(rune, 1.145, 1.09), bend, quick({236, 206, 255}, 86, 46));
        layer.line(bend, point(rune + 0.05, 1.135, 1.08), quick({236, 206, 255}, 72, 36));
    }
}

void Sigil::paint_figures(Canvas& layer) const {
    polygon(layer, 3, against_ - pi / 2, 0.93, 0.87, quick({238, 212, 255}, 120, 54), 2);
    polygon(layer, 3, against_ + pi / 6, 0.93, 0.87, slow({228, 188, 255}, 110, 50), 2);
    polygon(layer, 7, forward_ * 0.55 - pi / 2, 0.78, 0.72, quick({204, 148, 250}, 92, 44), 1);

    std::array<PointF, 16> star;
    for (std::size_t k = 0; k < star.size(); ++k) {
        const double angle = against_ * 0.8 + double(k) * pi / 8;
        // Points alternate between far and near, which makes a star of eight tips from 16 points.
        star[k] = k % 2 == 0 ? point(angle, 0.64, 0.58) : point(angle, 0.3, 0.26);
    }
    layer.lines(star, quick({242, 218, 255}, 98, 42), 1, true);
    for (int k = 0; k < 12; ++k) {
        const double ray = forward_ * 0.45 + k * 2 * pi / 12;
        layer.line(point(ray, 0.18, 0.16), point(ray, 0.58, 0.5), slow({224, 178, 255}, 66, 36));
    }
    layer.fill_ellipse(oval(0.16, 0.16), quick({236, 208, 255}, 70, 40));
    layer.ellipse(oval(0.16, 0.16), slow({186, 122, 242}, 104, 52));
}

void Sigil::paint_moons(Canvas& layer) const {
    const int moon = std::max(3, int(radius_.y * 0.34));
    const PointF lit = middle_of(point(forward_ - pi / 2, 0.46, 0.44));
    // The darker disc, moved right and up and drawn second, leaves a crescent of the lit one. It
    // starts from `lit`, so it already has the half pixel that discs need.
    const PointF dark = lit + pixel_at(std::max(1, moon / 2), -std::max(1, moon / 5));
    layer.fill_circle(lit, float(moon), quick({244, 222, 255}, 126, 54));
    layer.fill_circle(dark, float(std::max(2, moon - 1)), slow({146, 82, 214}, 120, 44));

    const auto small = float(std::max(2, int(radius_.y * 0.22)));
    for (int k = 0; k < 4; ++k) {
        const PointF at = point(against_ + k * pi / 2, 1.24, 1.17);
        // The bar is level in even moons and upright in odd ones, and 1 pixel short of the rim at
        // both ends. It uses the plain pixel, because lines aren't shifted as the circles are.
        const PointF half_bar = k % 2 == 0 ? PointF{small - 1, 0} : PointF{0, small - 1};
        layer.circle(middle_of(at), small, quick({245, 224, 255}, 110, 54));
        layer.line(at - half_bar, at + half_bar, slow({230, 194, 255}, 90, 44));
    }
}

void Sigil::paint_sparks(Canvas& layer) const {
    for (int i = 0; i < 12; ++i) {
        // The seed shifts the sparks by up to 5.94, nearly a full turn, so that sigils of
        // different seeds don't sparkle alike.
        const double phase = ms_ / 230 + i * 2 * pi / 12 + double(seed_ % 67) * 0.09;
        const int across = std::max(6, int(radius_.x * (0.76 + 0.08 * std::sin(ms_ / 340 + i))));
        const int down = std::max(5, int(radius_.y * (0.74 + 0.08 * std::cos(ms_ / 300 + i))));
        // The height runs 1.24 times as fast as the width, so sparks weave across the sigil
        // instead of following its rim.
        const PointF at = pixel_at(middle_.x + std::cos(phase) * across, middle_.y + std::sin(1.24 * phase) * down);
        const int alpha = int(110 + 82 * (0.5 + 0.5 * std::sin(1.8 * phase + ms_ / 210)));
        // Neighbours have radii of 1 and 2, and they swap every 170 ms.
        layer.fill_circle(at, float(1 + (i + std::int64_t(ms_) / 170) % 2), {240, 210, 255, alpha});
    }
}

// Paints the lightning, and the wisps that rise from the sigil.
void Sigil::paint_lightning(Canvas& layer) const {
    for (int k = 0; k < 2; ++k) {
        const double angle = forward_ + k * pi + 0.6 * std::sin(ms_ / 280 + k);
        const auto bend = [&](double ahead, double across, double behind, double down) {
            // Takes x from one angle and y from another, which throws the point off the ellipse
            // and gives the bolt its kinks.
            return PointF{point(angle + ahead, across, 0).x, point(angle + behind, 0, down).y};
        };
        const PointF arc[] = {bend(0, 0.82, 0, 0.78), bend(0.42, 0.42, -0.33, 0.36), bend(0.08, 0.18, 0.11, 0.14)};
        layer.lines(arc, quick({230, 186, 255}, 76, 64));
    }
    for (int k = 0; k < 4; ++k) {
        // Climbs a pixel every 24 ms and starts again at three quarters of the body's height: 120
        // pixels for a body of 160. The 9 keeps the four wisps at different heights.
        const int risen = int(std::fmod(ms_ / 24 + 9 * k + double(seed_ % 23), std::max(8, int(body_.h * 0.75))));
        const PointF at = pixel_at(middle_.x + std::sin(ms_ / 210 + 1.7 * k) * std::max(2.0, body_.w * 0.12),
                                   middle_.y - body_.h * 0.1 - risen);
        layer.line(at, at - PointF{0, 3}, slow({224, 182, 255}, 54, 50));
    }
}

} // namespace qm::battle_view
