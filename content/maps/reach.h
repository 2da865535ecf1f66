// Where one can walk to on a map.
#pragma once

#include <vector>

#include "maps/document.h"
#include "paint/canvas.h"

namespace maps {

class Reach {
public:
    // Walks from all of `starts` at once. Somebody stands on each of `taken`.
    Reach(const Document& map, const std::vector<paint::Point>& starts, const std::vector<paint::Point>& taken = {});

    bool at(int x, int y) const { return x >= 0 && y >= 0 && x < width_ && y < height_ && seen_[index(x, y)]; }
    bool beside(int x, int y) const { return at(x - 1, y) || at(x + 1, y) || at(x, y - 1) || at(x, y + 1); }

private:
    std::size_t index(int x, int y) const { return static_cast<std::size_t>(y) * width_ + x; }

    int width_, height_;
    std::vector<bool> seen_;
};

} // namespace maps
