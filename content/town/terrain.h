// The lie of the land: heights, rock and undergrowth. These have no cells on a tileset. They are painted over the whole
// map at once, so that corners join and nothing repeats, and become part of its ground.
#pragma once

#include <algorithm>
#include <vector>

#include "maps/document.h"
#include "town/brush.h"

namespace town {

enum class Shape {
    FLAT,
    WATER, // runs down from a height by itself: there is no rim beside it
    HIGH,
    CLIFF, // the earthen face of a height
    CRAG   // the face of a height of mountain rock
};

class Terrain {
public:
    struct Spot {
        Shape shape = Shape::FLAT;
        bool thicket = false;
    };

    Terrain(int width, int height) : width_(width), height_(height), spots_(static_cast<std::size_t>(width) * height) {}

    int width() const { return width_; }
    int height() const { return height_; }
    // Beyond the map it goes on as it is at the edge.
    const Spot& at(int x, int y) const { return spots_[index(x, y)]; }
    Spot& at(int x, int y) { return spots_[index(x, y)]; }

    // Whether high ground falls away towards this neighbour. Towards the viewer a face does that.
    bool falls(int x, int y, int right, int down) const;
    bool is_rim(int x, int y) const { return falls(x, y, -1, 0) || falls(x, y, 1, 0) || falls(x, y, 0, -1); }

private:
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(std::clamp(y, 0, height_ - 1)) * width_ + std::clamp(x, 0, width_ - 1);
    }

    int width_, height_;
    std::vector<Spot> spots_;
};

// An outdoor map that only lacks the last strokes on its ground.
struct Land {
    maps::Document map;
    Terrain terrain;
};

// Cliffs and thickets are drawn on a picture as large as the map.
void paint_cliffs(paint::Canvas& land, const Terrain& terrain, const Look& look);
void paint_thickets(paint::Canvas& land, const Terrain& terrain, const Look& look);

} // namespace town
