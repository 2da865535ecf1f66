#pragma once

#include <set>
#include <string>
#include <string_view>

#include "base/assets.h"
#include "model/map_id.h"

namespace qm {

// Maps that have one thing in common, as a table of the game's data names them. Every spelling counts, and so
// does the name under which a map is shown.
class MapList {
public:
    MapList() = default;
    // A table that is missing or damaged names no map.
    MapList(const Assets& assets, std::string_view path);

    bool has(const MapId& map) const;
    // The names of the maps with commas.
    std::string text() const;

private:
    std::set<MapId> maps_;
};

// What a map is like, whatever the hour and the weather.
struct MapNature {
    bool always_dark = false; // caves
    bool always_day = false;  // rooms
    bool dry = false;         // neither clouds nor weather
    bool fireflies = false;
};

class MapLists {
public:
    explicit MapLists(const Assets& assets);

    MapNature nature(const MapId& map) const;

private:
    MapList dark_, day_, dry_, firefly_;
};

} // namespace qm
