#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/geometry.h"

namespace qm {

// Finds how much of each pixel a shape covers, which is what gives shapes smooth edges. A shape may be put together
// from pieces: where they overlap it is no thicker.
//
// Only the pixels that an edge crosses are noted, as in font renderers. The inside of a large shape comes out as one
// long run, so a panel costs little more than filling it.
class Coverage {
public:
    void begin(const Rect& clip);
    void add_polygon(std::span<const PointF> points);

    // Calls `paint(x, y, strengths)` for pixels at edges and `fill(x, y, count)` for runs that are covered entirely.
    template <class Paint, class Fill>
    void emit(Paint paint, Fill fill) {
        for (int y = 0; y < clip_.h; ++y) {
            auto& cells = rows_[std::size_t(y)];
            if (cells.empty()) continue;
            sort_row(cells);
            float inside = 0; // how much of the row is covered from here on
            for (std::size_t i = 0; i < cells.size();) {
                strengths_.clear();
                const int first = cells[i].x;
                int x = first;
                for (; i < cells.size() && cells[i].x == x; ++x) {
                    float crossed = inside;
                    for (; i < cells.size() && cells[i].x == x; ++i) {
                        crossed += cells[i].height - cells[i].left;
                        inside += cells[i].height;
                    }
                    strengths_.push_back(strength(crossed));
                }
                paint(clip_.x + first, clip_.y + y, std::span<const std::uint8_t>(strengths_));
                const int next = i < cells.size() ? cells[i].x : clip_.w;
                const std::uint8_t level = strength(inside);
                if (next <= x || level == 0) continue;
                if (level == 255) {
                    fill(clip_.x + x, clip_.y + y, next - x);
                } else {
                    strengths_.assign(std::size_t(next - x), level);
                    paint(clip_.x + x, clip_.y + y, std::span<const std::uint8_t>(strengths_));
                }
            }
            cells.clear();
        }
    }

private:
    // An edge within one pixel: how much height it spans there, and how much area of that lies left of it.
    struct Cell {
        int x;
        float height, left;
    };

    void add_edge(PointF from, PointF to, float sign);
    void add_within_row(int y, float from_x, float to_x, float height);
    static void sort_row(std::vector<Cell>& cells);
    static std::uint8_t strength(float covered) {
        const float amount = (covered < 0 ? -covered : covered) * 255 + 0.5f;
        return amount >= 255 ? 255 : std::uint8_t(amount);
    }

    Rect clip_;
    std::vector<std::vector<Cell>> rows_;
    std::vector<std::uint8_t> strengths_;
};

} // namespace qm
