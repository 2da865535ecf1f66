#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/lru_cache.h"
#include "engine/canvas.h"
#include "engine/software/software_canvas.h"
#include "world/draw/view.h"
#include "world/map_shelf.h"

namespace qm {

// The tiles on which people walk, and those above their heads.
enum class TileGroup { floor, roof };

// The still tiles of a map, baked into squares of 8 by 8 tiles before they come into view. A frame then draws a
// few pictures in place of thousands of tiles.
//
// Where a cell has an animated tile, the whole cell stays out of the baked picture and is drawn tile by tile in every
// frame: all its layers keep their order, and ground, shadow and objects can still share one picture.
class TileChunkCache {
public:
    static constexpr int TILES = 8; // of a side: small enough to be baked within a frame without being noticed

    struct Chunk {
        Image picture;             // what the tiles cover, at the size in which it is seen; none when there are none
        Rect tiles;                // where it lies, in tiles of the map
        std::vector<Point> moving; // cells with an animated tile
        bool empty = true;         // nothing to draw at all
        bool solid = false;        // covers its whole square without a hole
    };

    // Draws the tiles of a group that are in view. The least recently drawn chunks go when there are more than a few
    // screens of them.
    void draw(Canvas& canvas, const MapPicture& map, const View& view, TileGroup group, std::int64_t now_ms);

    // Pixels that are kept of one group.
    std::size_t pixels(TileGroup group) const { return groups_[static_cast<std::size_t>(group)].weight(); }
    std::uint64_t baked() const { return baked_; } // chunks so far

private:
    struct Key {
        std::uint64_t map;
        int x, y;
        bool operator==(const Key&) const = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };

    using Chunks = LruCache<Key, Chunk, KeyHash>;

    const Chunk& chunk(const MapPicture& map, const View& view, TileGroup group, int cx, int cy);
    void bake_ahead(const MapPicture& map, const View& view, TileGroup group, const Rect& seen);
    Chunk bake(const MapPicture& map, const View& view, TileGroup group, int cx, int cy);

    std::array<Chunks, 2> groups_{Chunks(0), Chunks(0)};
    Size screen_;
    std::optional<SoftwareCanvas> bench_; // where chunks are put together
    std::uint64_t baked_ = 0;
};

} // namespace qm
