/*
 * Converts between RGB and HSV, and draws and reads a wheel on which the angle is the hue and the
 * distance from the centre the saturation. Brightness has no place on the wheel, which is painted
 * at full value; it has a bar of its own. Painting and picking share colour_at, and place_of is
 * its inverse, so a change to one needs the same in the other.
 */
#include "ui/colour_wheel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qm {
namespace {

constexpr double TURN = 2 * std::numbers::pi;

// Wraps into one turn: -0.25 becomes 0.75, and 1 becomes 0.
double within_turn(double hue) { return hue - std::floor(hue); }

Hsv colour_at(Point from_centre, int radius, double value) {
    // Screen y grows downwards, hence the minus: straight up is a hue of 0.25. Saturation is
    // capped because the painted rim reaches past the radius.
    return {within_turn(std::atan2(-from_centre.y, from_centre.x) / TURN),
            std::min(1.0, std::hypot(from_centre.x, from_centre.y) / radius), value};
}

Image paint_wheel(int radius) {
    // The odd size gives the centre a pixel of its own.
    Pixels pixels({2 * radius + 1, 2 * radius + 1});
    for (int y = -radius; y <= radius; ++y) {
        for (int x = -radius; x <= radius; ++x) {
            const double covered = std::clamp(radius + 1 - std::hypot(x, y), 0.0, 1.0); // a smooth rim
            pixels.row(y + radius)[x + radius] = to_pixel({to_rgb(colour_at({x, y}, radius, 1)), int(255 * covered)});
        }
    }
    return Image(std::move(pixels));
}

} // namespace

Rgb to_rgb(Hsv colour) {
    // Hue 0.25 gives 1.5 sixths: sector 1, half way in. At full saturation and value, red has
    // fallen to 0.5, which makes 127, 255, 0.
    const double sixths = within_turn(colour.hue) * 6, into = sixths - std::floor(sixths);
    const double s = std::clamp(colour.saturation, 0.0, 1.0), top = std::clamp(colour.value, 0.0, 1.0);
    const double low = top * (1 - s), falling = top * (1 - s * into), rising = top * (1 - s * (1 - into));
    const double sectors[6][3] = {{top, rising, low},  {falling, top, low}, {low, top, rising},
                                  {low, falling, top}, {rising, low, top},  {top, low, falling}};
    // A tiny negative hue can be rounded up to a whole turn, or 6 sixths; the remainder brings
    // that back to sector 0.
    const auto& [r, g, b] = sectors[int(sixths) % 6];
    return {std::uint8_t(r * 255), std::uint8_t(g * 255), std::uint8_t(b * 255)};
}

Hsv to_hsv(Rgb colour) {
    const double r = colour.r / 255.0, g = colour.g / 255.0, b = colour.b / 255.0;
    const double top = std::max({r, g, b}), range = top - std::min({r, g, b});
    // Greys have no hue, and going on would divide by zero.
    if (range == 0) return {0, 0, top};
    const auto lack = [&](double part) { return (top - part) / range; };
    // Between magenta and red this is negative: magenta gives -1, which within_turn makes 5/6.
    const double sixths = r == top ? lack(b) - lack(g) : g == top ? 2 + lack(r) - lack(b) : 4 + lack(g) - lack(r);
    return {within_turn(sixths / 6), range / top, top};
}

std::optional<Hsv> ColourWheel::pick(Point at, double value) const {
    const Point from_centre = at - centre;
    // The radius is checked first, as colour_at divides by it.
    if (radius <= 0 || std::hypot(from_centre.x, from_centre.y) > radius) return std::nullopt;
    return colour_at(from_centre, radius, value);
}

Point ColourWheel::place_of(Hsv colour) const {
    const double angle = colour.hue * TURN, distance = colour.saturation * radius;
    return centre + Point{int(std::lround(std::cos(angle) * distance)), -int(std::lround(std::sin(angle) * distance))};
}

void ColourWheel::draw(Canvas& canvas) const {
    if (radius <= 0) return;
    // The picture depends on the radius alone, so that is its key; the centre only matters when
    // drawing.
    const Image wheel = canvas.kept({"colour wheel", {radius}}, [this] { return paint_wheel(radius); });
    canvas.draw(wheel, centre - Point{radius, radius});
}

void draw_brightness_bar(Canvas& canvas, const Rect& bar, Hsv colour) {
    for (int x = 0; x < bar.w; ++x) {
        // Runs from 0 at the left to 1 at the last column; a bar one pixel wide would otherwise
        // divide by zero.
        colour.value = double(x) / std::max(1, bar.w - 1);
        canvas.fill({bar.x + x, bar.y, 1, bar.h}, to_rgb(colour));
    }
}

void draw_colour_marker(Canvas& canvas, Point at, int radius) {
    // Half a pixel further is the middle of the pixel, not its corner.
    const PointF centre{float(at.x) + 0.5f, float(at.y) + 0.5f};
    // Black around white shows on light and dark colours alike.
    canvas.circle(centre, float(radius), BLACK, 2);
    canvas.circle(centre, float(radius - 1), WHITE);
}

} // namespace qm
