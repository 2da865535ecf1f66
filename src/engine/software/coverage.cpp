#include "engine/software/coverage.h"

#include <algorithm>
#include <cmath>

namespace qm {

void Coverage::begin(const Rect& clip) {
    clip_ = clip;
    if (rows_.size() < std::size_t(clip.h)) rows_.resize(std::size_t(clip.h));
}

void Coverage::add_polygon(std::span<const PointF> points) {
    // All pieces turn the same way, so that overlapping ones add up instead of cutting holes.
    double turn = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const PointF a = points[i], b = points[(i + 1) % points.size()];
        if (!std::isfinite(a.x) || !std::isfinite(a.y)) return;
        turn += double(a.x) * b.y - double(b.x) * a.y;
    }
    const float sign = turn < 0 ? -1.0f : 1.0f;
    for (std::size_t i = 0; i < points.size(); ++i) add_edge(points[i], points[(i + 1) % points.size()], sign);
}

void Coverage::add_edge(PointF from, PointF to, float sign) {
    const auto within_clip = [this](PointF p) {
        constexpr float FAR = 1e6f; // further out, a float no longer tells pixels apart
        return PointF{std::clamp(p.x, -FAR, FAR) - float(clip_.x), std::clamp(p.y, -FAR, FAR) - float(clip_.y)};
    };
    from = within_clip(from);
    to = within_clip(to);
    if (from.y == to.y) return;
    if (from.y > to.y) {
        std::swap(from, to);
        sign = -sign;
    }
    const float top = std::max(from.y, 0.0f), bottom = std::min(to.y, float(clip_.h));
    const float slope = (to.x - from.x) / (to.y - from.y);
    const auto x_at = [&](float y) { return from.x + (y - from.y) * slope; };
    for (float y = top; y < bottom;) {
        const int row = int(y);
        const float end = std::min(float(row + 1), bottom);
        add_within_row(row, x_at(y), x_at(end), sign * (end - y));
        y = end;
    }
}

void Coverage::add_within_row(int y, float from_x, float to_x, float height) {
    if (from_x > to_x) std::swap(from_x, to_x);
    const auto width = float(clip_.w);
    if (from_x >= width) return;
    auto& cells = rows_[std::size_t(y)];
    const float per_x = to_x > from_x ? height / (to_x - from_x) : 0;
    if (from_x < 0) {
        // What lies left of the clip counts from its first pixel on.
        const float outside = to_x <= 0 ? height : -from_x * per_x;
        cells.push_back({0, outside, 0});
        if (to_x <= 0) return;
        height -= outside;
        from_x = 0;
    }
    if (int(from_x) == int(to_x) || per_x == 0) {
        const int x = int(from_x);
        cells.push_back({x, height, height * ((from_x + to_x) / 2 - float(x))});
        return;
    }
    to_x = std::min(to_x, width);
    for (float x = from_x; x < to_x;) {
        const int column = int(x);
        const float end = std::min(float(column + 1), to_x), part = (end - x) * per_x;
        cells.push_back({column, part, part * ((x + end) / 2 - float(column))});
        x = end;
    }
}

void Coverage::sort_row(std::vector<Cell>& cells) {
    std::sort(cells.begin(), cells.end(), [](const Cell& a, const Cell& b) { return a.x < b.x; });
}

} // namespace qm
