#pragma once

#include <cstdint>

#include "engine/geometry.h"
#include "model/map_document.h"
#include "world/camera.h"

namespace qm {

// Where things of the map land on the screen in one frame. Everything that is drawn on the map goes through here, so
// that an enlarged room and the people in it fit together to the pixel.
class View {
public:
    View(const MapDocument& map, const Camera& camera, Size screen);

    double zoom() const { return zoom_; }
    // The edge of a tile on the screen.
    int tile_size() const { return tile_size_; }
    // A place in pixels of the map, and whatever fills a part of it. Neighbours on the map meet on the screen.
    Point to_screen(PointF place) const;
    Rect to_screen(const Rect& part) const;
    // The tile that is seen at this point of the screen. It may lie off the map.
    Point tile_at(Point screen) const;
    // How large something of the map is on the screen.
    Size enlarged(Size size) const { return {int(size.w * zoom_ + 0.5), int(size.h * zoom_ + 0.5)}; }
    Rect tile(int x, int y) const { return to_screen(Rect(x * map_tile_, y * map_tile_, map_tile_, map_tile_)); }

    // The tiles of the map that are on the screen, with one more on each side for what reaches over its own tile.
    const Rect& tiles() const { return tiles_; }

private:
    double zoom_;
    int map_tile_, tile_size_;
    std::int64_t left_, top_; // of the screen, in pixels of the enlarged map
    Rect tiles_;
};

} // namespace qm
