#include "world/draw/view.h"

#include <cmath>

#include "base/numbers.h"

namespace qm {

View::View(const MapDocument& map, const Camera& camera, Size screen)
    : zoom_(zoom_for(map, screen)),
      map_tile_(map.tile_size()),
      tile_size_(static_cast<int>(std::lround(map.tile_size() * zoom_))),
      left_(static_cast<std::int64_t>(camera.x() * zoom_ - screen.w / 2)),
      top_(static_cast<std::int64_t>(camera.y() * zoom_ - screen.h / 2)) {
    const auto tile_at = [this](std::int64_t pixel) {
        return static_cast<int>(std::floor(static_cast<double>(pixel) / zoom_ / map_tile_));
    };
    const int x = tile_at(left_) - 1, y = tile_at(top_) - 1;
    tiles_ = Rect{x, y, tile_at(left_ + screen.w - 1) + 2 - x, tile_at(top_ + screen.h - 1) + 2 - y}.cut(
        {0, 0, map.width(), map.height()});
}

Point View::to_screen(PointF place) const {
    return {static_cast<int>(round_even(place.x * zoom_) - left_),
            static_cast<int>(round_even(place.y * zoom_) - top_)};
}

Rect View::to_screen(const Rect& part) const {
    const Point from = to_screen(PointF{static_cast<float>(part.x), static_cast<float>(part.y)});
    const Point to = to_screen(PointF{static_cast<float>(part.right()), static_cast<float>(part.bottom())});
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}

} // namespace qm
