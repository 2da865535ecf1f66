#include "world/draw/shadows.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

constexpr double WIDTH = 0.92, LENGTH = 0.3; // of the figure
constexpr double BEHIND = 6;                 // pixels of it that lie behind the soles, so that nobody floats
constexpr double PATCH = 12;                 // half the width of the round patch on which he stands
constexpr double DARKEST = 118, PALEST = 44; // at the soles and at the head
constexpr int SOLID = 128;                   // what is more transparent casts no shadow
constexpr Rgb COLOUR{18, 22, 30};

// One row of a shadow, in pixels from the point between the feet. It has no gaps, not even between the legs.
struct Span {
    double left = 0, right = 0;

    void cover(double from, double to) {
        left = std::min(left, from);
        right = std::max(right, to);
    }
};

// The rows from behind the soles to the head.
std::vector<Span> outline(const Image& figure, Point feet, double zoom) {
    const Rect body = figure.visible(SOLID);
    std::vector<Span> rows(static_cast<std::size_t>(std::ceil((BEHIND + std::max(BEHIND, body.h * LENGTH)) * zoom)));
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const double ahead = (static_cast<double>(i) + 0.5) / zoom - BEHIND;
        const double patch = PATCH * std::sqrt(std::max(0.0, 1 - ahead * ahead / (BEHIND * BEHIND)));
        rows[i].cover(-patch * zoom, patch * zoom);
        const int y = body.bottom() - 1 - static_cast<int>(ahead / LENGTH);
        if (ahead < 0 || y < body.y) continue;
        for (int x = body.x; x < body.right(); ++x) {
            if (to_rgba(figure.at(x, y)).a < SOLID) continue;
            rows[i].cover((x - feet.x) * WIDTH * zoom, (x + 1 - feet.x) * WIDTH * zoom);
        }
    }
    return rows;
}

// Thin legs and a neck would cut the shadow into pieces: no row is narrower than those on both sides of it.
void join(std::vector<Span>& rows) {
    Span before;
    std::vector<Span> after = rows;
    for (std::size_t i = rows.size() - 1; i-- > 0;) after[i].cover(after[i + 1].left, after[i + 1].right);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        before.cover(rows[i].left, rows[i].right);
        rows[i].cover(std::max(before.left, after[i].left), std::min(before.right, after[i].right));
    }
}

// The far half ends round, like the shadows of trees and posts.
void round_off(std::vector<Span>& rows) {
    const double half = static_cast<double>(rows.size()) / 2;
    for (std::size_t i = rows.size() / 2; i < rows.size(); ++i) {
        const double out = (static_cast<double>(i) + 0.5 - half) / half, part = std::sqrt(1 - out * out);
        rows[i] = {rows[i].left * part, rows[i].right * part};
    }
}

// The point between the feet lies at `middle`.
Image paint(const std::vector<Span>& rows, int width, int middle) {
    const int height = static_cast<int>(rows.size());
    SoftwareCanvas layer({width, height});
    for (int y = 0; y < height; ++y) {
        const Span& row = rows[static_cast<std::size_t>(y)];
        const int left = middle + static_cast<int>(std::lround(row.left));
        const int right = middle + static_cast<int>(std::lround(row.right));
        const double distance = static_cast<double>(y) / height;
        layer.fill({left, y, right - left, 1}, Rgba(COLOUR, static_cast<int>(std::lerp(DARKEST, PALEST, distance))));
    }
    return layer.take();
}

} // namespace

void draw_ground_shadow(Canvas& canvas, const Image& figure, Point feet, Point ground, double zoom) {
    if (!figure) return;
    const auto enlarged = [zoom](double pixels) { return static_cast<int>(std::lround(pixels * zoom)); };
    const int width = std::max(1, enlarged(figure.width())), middle = enlarged(feet.x);
    const PictureKey key{"ground shadow",
                         {static_cast<int>(figure.id()), static_cast<int>(figure.id() >> 32), feet.x, feet.y, width}};
    const Image shadow = canvas.kept(key, [&] {
        std::vector<Span> rows = outline(figure, feet, zoom);
        join(rows);
        round_off(rows);
        return paint(rows, width, middle);
    });
    canvas.draw(shadow, ground - Point{middle, enlarged(BEHIND + 1)});
}

} // namespace qm
