/*
 * Fixes the zoom and the screen's corner on the enlarged map once, in the constructor; the
 * conversions both ways then use these same values, so they agree within a frame.
 */
#include "world/draw/view.h"

#include <cmath>

#include "base/numbers.h"

namespace qm {
namespace {

// Where the screen begins, in pixels of the enlarged map: around its middle, but never beyond the map's own edges. A
// smaller map lies in the middle.
std::int64_t begin_of(double middle, int screen, double map) {
    const std::int64_t beyond = round_even(map) - screen;
    // A map 600 wide on a screen of 800 gives -200 / 2 = -100, so it starts 100 pixels in.
    return beyond > 0 ? bound<std::int64_t>(round_even(middle) - screen / 2, 0, beyond) : beyond / 2;
}

} // namespace

View::View(const MapDocument& map, const Camera& camera, Size screen)
    : zoom_(zoom_for(map, screen)),
      map_tile_(map.tile_size()),
      tile_size_(static_cast<int>(std::lround(map.tile_size() * zoom_))),
      left_(begin_of(camera.x() * zoom_, screen.w, map.width() * map_tile_ * zoom_)),
      top_(begin_of(camera.y() * zoom_, screen.h, map.height() * map_tile_ * zoom_)) {
    // This needs zoom_, map_tile_, left_ and top_ already set, as tile_at reads them.
    const Point first = tile_at({0, 0}) - Point{1, 1}, last = tile_at({screen.w - 1, screen.h - 1}) + Point{1, 1};
    tiles_ = Rect{first.x, first.y, last.x + 1 - first.x, last.y + 1 - first.y}.cut({0, 0, map.width(), map.height()});
}

Point View::to_screen(PointF place) const {
    return {static_cast<int>(round_even(place.x * zoom_) - left_),
            static_cast<int>(round_even(place.y * zoom_) - top_)};
}

Point View::tile_at(Point screen) const {
    const auto tile = [this](std::int64_t pixel) {
        // Rounded down and not towards zero, or a point just left of the map would count as tile 0
        // instead of -1.
        return static_cast<int>(std::floor(static_cast<double>(pixel) / zoom_ / map_tile_));
    };
    return {tile(left_ + screen.x), tile(top_ + screen.y)};
}

Rect View::to_screen(const Rect& part) const {
    // Both edges are rounded, not the size: at zoom 1.5, tiles of 33 come out 50 and 49 wide,
    // without a gap.
    const Point from = to_screen(PointF{static_cast<float>(part.x), static_cast<float>(part.y)});
    const Point to = to_screen(PointF{static_cast<float>(part.right()), static_cast<float>(part.bottom())});
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}

} // namespace qm
