#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/assets.h"
#include "base/lru_cache.h"
#include "engine/image.h"
#include "model/map_document.h"
#include "model/map_id.h"
#include "world/map_lists.h"

namespace qm {

// A tileset cut into its cells, in the size in which they are seen. Each is made when it comes into view for the first
// time: a map uses few of them, and all at once would stop the first step into it.
class Tileset {
public:
    static constexpr int CELL = 16; // pixels of a side, as painted

    Tileset(const Image& picture, int tile_size);

    int size() const { return static_cast<int>(cells_.size()); }
    const Image& cell(std::int64_t number) const;

private:
    Image picture_;
    int columns_, tile_size_;
    mutable std::vector<Image> cells_;
};

// A map and the pictures of its tiles, ready to be drawn. It never changes, so the login form, the game and every cache
// may share it.
class MapPicture {
public:
    using TilesetPtr = std::shared_ptr<const Tileset>;

    // One tileset for each that the document names, nullptr for those that can't be had.
    MapPicture(MapDocument document, std::vector<TilesetPtr> tilesets);

    std::uint64_t id() const { return id_; } // never used again
    const MapDocument& document() const { return document_; }
    // What a cell shows at this moment. No picture for an empty cell and for one that its tileset doesn't have.
    const Image& tile(const TileRef& cell, std::int64_t now_ms) const;

private:
    std::uint64_t id_;
    MapDocument document_;
    std::vector<TilesetPtr> tilesets_;
};

using MapPicturePtr = std::shared_ptr<const MapPicture>;

// Reads maps and keeps the last ones with their tilesets, so that going through a door and back is no hitch.
class MapShelf {
public:
    explicit MapShelf(const Assets& assets);

    // In winter the winter version, where there is a sound one. Throws MapError or AssetError when there is no such
    // map.
    MapPicturePtr get(const MapId& map, bool winter);
    MapNature nature(const MapId& map) const { return lists_.nature(map); }

private:
    MapPicturePtr read(const MapId& document);
    MapPicture::TilesetPtr tileset(const std::string& file, int tile_size);

    struct TilesetHash {
        std::size_t operator()(const std::pair<std::string, int>& key) const {
            return std::hash<std::string>()(key.first) ^ static_cast<std::size_t>(key.second);
        }
    };

    const Assets& assets_;
    MapLists lists_;
    LruCache<MapId, MapPicturePtr> maps_{8};
    LruCache<std::pair<std::string, int>, MapPicture::TilesetPtr, TilesetHash> tilesets_{16};
};

} // namespace qm
