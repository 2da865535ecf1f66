#include "world/draw/chunks.h"

#include <algorithm>

#include "world/draw/tiles.h"

namespace qm {
namespace {

constexpr int SCREENS_KEPT = 4;

// The layers of one cell, lowest first.
class Cell {
public:
    Cell(const MapPicture& map, TileGroup group, int x, int y) : map_(map) {
        const MapDocument& document = map.document();
        const auto objects = group == TileGroup::floor ? below_layers() : above_layers();
        if (group == TileGroup::floor) {
            ground_ = document.tile(PictureLayer::ground, x, y);
            shadow_ = document.shadow(x, y);
        }
        if (!has_upright_tiles(document, objects)) {
            for (std::size_t i = 0; i < objects.size(); ++i) objects_[i] = document.tile(objects[i], x, y);
        }
    }

    bool empty() const {
        return !ground_ && shadow_ == 0 &&
               std::none_of(objects_.begin(), objects_.end(), [](TileRef t) { return !!t; });
    }
    bool moves() const {
        return ground_.animation != 0 ||
               std::any_of(objects_.begin(), objects_.end(), [](TileRef t) { return t.animation != 0; });
    }
    void draw(Canvas& canvas, const Rect& place, std::int64_t now_ms) const {
        canvas.draw(map_.tile(ground_, now_ms), place);
        if (shadow_ != 0) canvas.fill(place, Rgba(0, 0, 0, shadow_));
        // What moves lies over whatever else the group has here.
        for (const bool moving : {false, true}) {
            for (const TileRef& tile : objects_) {
                if ((tile.animation != 0) == moving) canvas.draw(map_.tile(tile, now_ms), place);
            }
        }
    }

private:
    const MapPicture& map_;
    TileRef ground_;
    int shadow_ = 0;
    std::array<TileRef, 4> objects_;
};

bool is_solid(const Pixels& pixels) {
    return std::all_of(pixels.data.begin(), pixels.data.end(), [](Pixel pixel) { return pixel >> 24 == 255; });
}

// A part of a canvas as a picture with its own memory, for the canvas is used again.
Pixels copy_of(const SoftwareCanvas& canvas, const Rect& part) {
    Pixels copy(part.size());
    for (int y = 0; y < part.h; ++y) std::copy_n(canvas.pixels().row(part.y + y) + part.x, part.w, copy.row(y));
    return copy;
}

} // namespace

std::size_t TileChunkCache::KeyHash::operator()(const Key& key) const {
    return std::hash<std::uint64_t>()(key.map << 32 ^ static_cast<std::uint64_t>(key.y) << 16 ^
                                      static_cast<std::uint64_t>(key.x));
}

TileChunkCache::Chunk TileChunkCache::bake(const MapPicture& map, const View& view, TileGroup group, int cx, int cy) {
    const MapDocument& document = map.document();
    const Rect whole = Rect{cx * TILES, cy * TILES, TILES, TILES}.cut({0, 0, document.width(), document.height()});

    // Each tile at the place and size that it has on the screen: enlarged as a whole, the picture would not meet the
    // tiles that are drawn one by one. A side may come out a pixel longer than its neighbour's.
    const int ts = document.tile_size();
    const int room = view.enlarged({TILES * ts, 0}).w + 1;
    if (!bench_ || bench_->size() != Size{room, room}) bench_.emplace(Size{room, room});
    bench_->clear(CLEAR);
    const Point corner = view.tile(whole.x, whole.y).at();

    Chunk chunk;
    for (int y = whole.y; y < whole.bottom(); ++y) {
        for (int x = whole.x; x < whole.right(); ++x) {
            const Cell cell(map, group, x, y);
            if (cell.empty()) continue;
            if (cell.moves()) {
                chunk.moving.push_back({x, y});
            } else {
                cell.draw(*bench_, view.tile(x, y).moved(-corner.x, -corner.y), 0);
                chunk.tiles = chunk.tiles.joined({x, y, 1, 1});
            }
        }
    }
    chunk.empty = chunk.tiles.empty() && chunk.moving.empty();
    if (chunk.tiles.empty()) return chunk;

    const Rect& box = chunk.tiles;
    const Rect seen = view.to_screen(Rect{box.x * ts, box.y * ts, box.w * ts, box.h * ts});
    Pixels pixels = copy_of(*bench_, seen.moved(-corner.x, -corner.y));
    chunk.solid = box == whole && is_solid(pixels);
    chunk.picture = Image(std::move(pixels));
    return chunk;
}

void TileChunkCache::draw(Canvas& canvas, const MapPicture& map, const View& view, TileGroup group,
                          std::int64_t now_ms) {
    if (screen_ != canvas.size()) {
        // Another screen may enlarge a map in another way, so nothing of before fits.
        screen_ = canvas.size();
        const std::size_t pixels = static_cast<std::size_t>(screen_.w) * static_cast<std::size_t>(screen_.h);
        groups_.fill(Chunks(SCREENS_KEPT * pixels));
    }
    const int ts = map.document().tile_size();
    const std::uint64_t baked_before = baked_;
    Rect seen; // in chunks
    for (int cy = view.tiles().y / TILES; cy * TILES < view.tiles().bottom(); ++cy) {
        for (int cx = view.tiles().x / TILES; cx * TILES < view.tiles().right(); ++cx) {
            const Rect place = view.to_screen(Rect{cx * TILES * ts, cy * TILES * ts, TILES * ts, TILES * ts});
            if (place.cut(canvas.area()).empty()) continue;
            seen = seen.joined({cx, cy, 1, 1});
            const Chunk& here = chunk(map, view, group, cx, cy);
            if (group == TileGroup::floor && !here.solid) canvas.fill(place, BLACK);
            if (here.empty) continue;
            canvas.draw(here.picture, view.to_screen(Rect{here.tiles.x * ts, here.tiles.y * ts, 0, 0}).at());
            for (const Point cell : here.moving) {
                if (!view.tiles().contains(cell)) continue;
                Cell(map, group, cell.x, cell.y).draw(canvas, view.tile(cell.x, cell.y), now_ms);
            }
        }
    }
    if (baked_ == baked_before) bake_ahead(map, view, group, seen);
}

const TileChunkCache::Chunk& TileChunkCache::chunk(const MapPicture& map, const View& view, TileGroup group, int cx,
                                                   int cy) {
    Chunks& chunks = groups_[static_cast<std::size_t>(group)];
    const Key key{map.id(), cx, cy};
    if (const Chunk* known = chunks.find(key)) return *known;
    Chunk baked = bake(map, view, group, cx, cy);
    ++baked_;
    const Size size = baked.picture.size();
    return chunks.put(key, std::move(baked), static_cast<std::size_t>(size.w) * static_cast<std::size_t>(size.h) + 1);
}

// One in each frame of those around the view, so that walking never needs a whole row of them at once.
void TileChunkCache::bake_ahead(const MapPicture& map, const View& view, TileGroup group, const Rect& seen) {
    const Rect around = seen.inset(-1);
    const std::int64_t side = TILES * view.tile_size();
    // On a small screen they would only drive each other out.
    if (around.w * around.h * side * side > std::int64_t(SCREENS_KEPT) * screen_.w * screen_.h) return;
    const std::uint64_t baked_before = baked_;
    for (int cy = std::max(0, around.y); cy < around.bottom() && cy * TILES < map.document().height(); ++cy) {
        for (int cx = std::max(0, around.x); cx < around.right() && cx * TILES < map.document().width(); ++cx) {
            if (seen.contains({cx, cy})) continue;
            chunk(map, view, group, cx, cy);
            if (baked_ != baked_before) return;
        }
    }
}

} // namespace qm
