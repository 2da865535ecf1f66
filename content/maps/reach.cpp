#include "maps/reach.h"

#include <algorithm>

namespace maps {

Reach::Reach(const Document& map, const std::vector<paint::Point>& starts, const std::vector<paint::Point>& taken)
    : width_(map.width()), height_(map.height()), seen_(static_cast<std::size_t>(width_) * height_) {
    std::vector<paint::Point> open = starts;
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        if (x < 0 || y < 0 || x >= width_ || y >= height_ || seen_[index(x, y)]) continue;
        if (!map.cell(Layer::COLLISION, x, y).empty()) continue;
        if (std::find(taken.begin(), taken.end(), paint::Point{x, y}) != taken.end()) continue;
        seen_[index(x, y)] = true;
        for (const paint::Point next : {paint::Point{x + 1, y}, {x - 1, y}, {x, y + 1}, {x, y - 1}})
            open.push_back(next);
    }
}

} // namespace maps
