#include "figure.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <stdexcept>
#include <string>

namespace monsters {
namespace {

thread_local int light_side = -1;  // -1: from the left

}  // namespace

MirrorLight::MirrorLight() { light_side = -light_side; }
MirrorLight::~MirrorLight() { light_side = -light_side; }

Colour Inks::operator()(char letter) const {
    if (letter == '#') return paint::INK;
    if (letter == 'w') return paint::SNOW[4];
    if (const Colour* colour = paint::colour_of(letter, "0aAp", ramps_)) return *colour;
    throw std::invalid_argument(std::string("no colour for the letter ") + letter);
}

void sketch_both_halves(Canvas& cell, int y, const Sketch& left_half, const Inks& inks) {
    const auto dulled = [&](char letter) {
        const bool light = std::string_view("34deDE").find(letter) != std::string_view::npos;
        return inks(static_cast<char>(light ? letter - 1 : letter));
    };
    for (std::size_t row = 0; row < left_half.size(); ++row) {
        const int width = static_cast<int>(left_half[row].size());
        for (int column = 0; column < width; ++column) {
            const char letter = left_half[row][column];
            if (letter == ' ' || letter == '.') continue;
            const int from_middle = width - column;
            cell.set(CELL / 2 - from_middle, y + static_cast<int>(row), inks(letter));
            cell.set(CELL / 2 - 1 + from_middle, y + static_cast<int>(row), dulled(letter));
        }
    }
}

void sketch_lit(Canvas& cell, int x, int y, const Sketch& rows, const Inks& inks) {
    const auto is_tone = [](char letter) { return letter >= '1' && letter <= '4'; };
    for (std::size_t i = 0; i < rows.size(); ++i) {
        std::string row(rows[i]), tones;
        std::copy_if(row.begin(), row.end(), std::back_inserter(tones), is_tone);
        if (light_side > 0) std::reverse(tones.begin(), tones.end());
        auto tone = tones.begin();
        for (char& letter : row)
            if (is_tone(letter)) letter = *tone++;
        cell.sketch(x, y + static_cast<int>(i), {row}, inks);
    }
}

void sketch_gleam(Canvas& cell, int x, int y, const Sketch& rows, const Inks& inks) {
    Canvas gleam(CELL, CELL);
    gleam.sketch(x, y, rows, inks);
    cell.draw(gleam, 0, 0, light_side > 0);
}

Clay& Clay::ball(double x, double y, double radius_x, double radius_y) {
    // A little more than the radius, or each ball would end in single pixels; and never so thin that a limb breaks.
    const double across = std::max(radius_x + 0.3, 0.72), down = std::max(radius_y + 0.3, 0.72);
    for (int row = std::max(0, static_cast<int>(y - down)); row <= std::min(CELL - 1, static_cast<int>(y + down) + 1);
         ++row)
        for (int column = std::max(0, static_cast<int>(x - across));
             column <= std::min(CELL - 1, static_cast<int>(x + across) + 1); ++column) {
            const double u = (column - x) / across, v = (row - y) / down;
            if (u * u + v * v > 1) continue;
            const auto within = [&](double left, double up, double size) {
                const double from_light = u - light_side * left;
                return from_light * from_light + (v + up) * (v + up) < size * size;
            };
            const signed char step = within(0.34, 0.44, 0.52) ? 3 : within(0.20, 0.28, 0.98) ? 2 : 1;
            signed char& here = steps_[at(column, row)];
            here = std::max(here, step);
        }
    return *this;
}

Clay& Clay::limb(const std::vector<Joint>& joints) {
    for (std::size_t i = 0; i + 1 < joints.size(); ++i) {
        const Joint from = joints[i], to = joints[i + 1];
        const int pieces = 1 + static_cast<int>(2 * std::max(std::abs(to.x - from.x), std::abs(to.y - from.y)));
        for (int piece = 0; piece <= pieces; ++piece) {
            const auto between = [&](double a, double b) { return a + (b - a) * piece / pieces; };
            ball(between(from.x, to.x), between(from.y, to.y), between(from.radius, to.radius));
        }
    }
    return *this;
}

Clay& Clay::flat(const std::vector<Point>& corners, int rim) {
    Canvas form(CELL, CELL);
    form.polygon(corners, paint::INK);
    for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL; ++x) {
            if (!form.get(x, y).a) continue;
            const int toward_light = light_side * rim;
            const bool lit = !form.get(x + toward_light, y - rim).a, shaded = !form.get(x - toward_light, y + rim).a;
            steps_[at(x, y)] = std::max<signed char>(steps_[at(x, y)], lit && !shaded ? 3 : shaded && !lit ? 1 : 2);
        }
    return *this;
}

Clay& Clay::cut_below(int y) {
    for (int row = y + 1; row < CELL; ++row)
        for (int x = 0; x < CELL; ++x) steps_[at(x, row)] = EMPTY;
    return *this;
}

Clay& Clay::dim(int steps) {
    for (signed char& step : steps_)
        if (step != EMPTY) step = static_cast<signed char>(std::max(0, step - steps));
    return *this;
}

void Clay::onto(Canvas& cell, Edge edge) const {
    for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL; ++x) {
            if (filled(x, y)) {
                cell.set(x, y, ramp_[steps_[at(x, y)]]);
                continue;
            }
            const bool touches = filled(x - 1, y) || filled(x + 1, y) || filled(x, y - 1) || filled(x, y + 1);
            if (touches && (edge == Edge::ALL || (edge == Edge::OUTSIDE && !cell.get(x, y).a))) cell.set(x, y, line_);
        }
}

}  // namespace monsters
