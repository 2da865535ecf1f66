#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "model/map_document.h"
#include "model/tile.h"
#include "server/common/watched_file.h"

namespace qm {

// What the server needs of a map: how large it is, and what the people who live there have to walk around. Players'
// steps are held back by their clients.
class MapGround {
public:
    MapGround() : MapGround(50, 50) {}
    // Open country without anything on it.
    MapGround(std::int64_t width, std::int64_t height) : width_(width), height_(height) {}
    explicit MapGround(const MapDocument& map, const std::vector<Tile>& people = {});

    std::int64_t width() const { return width_; }
    std::int64_t height() const { return height_; }
    bool contains(Tile tile) const { return tile.x >= 0 && tile.y >= 0 && tile.x < width_ && tile.y < height_; }
    Tile nearest_inside(Tile tile) const;

    // What lies off the map is wall.
    bool wall(Tile tile) const { return !contains(tile) || (marks(tile) & WALL) != 0; }
    // Whoever steps on a pad goes to another map.
    bool pad(Tile tile) const { return (marks(tile) & PAD) != 0; }
    // Whether the door there is open before anybody touched it; nothing without a door.
    std::optional<bool> door(Tile tile) const;
    // The bosses that wait on their tiles, by their ids.
    const SparseLayer<std::string>& bosses() const { return bosses_; }
    // How long the place where people gather there stays empty at most; nothing where there is none.
    std::optional<std::chrono::milliseconds> longest_rest(Tile tile) const;
    // Whether one can walk from this tile to a pad. On a map without any, nobody has to.
    bool has_way_out(Tile tile) const { return !leads_on_ || (marks(tile) & WAY_OUT) != 0; }
    // Finds these tiles anew. Nobody gets past people who stay on theirs.
    void mark_ways_out(const std::vector<Tile>& people);

private:
    static constexpr std::uint8_t WALL = 1, PAD = 2, DOOR = 4, OPEN_DOOR = 8, WAY_OUT = 16;

    std::size_t place(Tile tile) const { return static_cast<std::size_t>(tile.y * width_ + tile.x); }
    std::uint8_t marks(Tile tile) const { return marks_.empty() || !contains(tile) ? 0 : marks_[place(tile)]; }

    std::int64_t width_, height_;
    std::vector<std::uint8_t> marks_; // row by row; none at all when nothing is there
    SparseLayer<std::string> bosses_;
    SparseLayer<std::chrono::milliseconds> rests_; // of the places where people gather
    bool leads_on_ = false;                        // somebody can reach a pad of it
};

// The grounds of all maps. Read from their files once, and again when a file has changed; a map without a file is open
// country as large as the starting town, or 50 by 50 tiles.
class MapGrounds {
public:
    // `warn` hears of each missing map, once.
    MapGrounds(fs::path folder, std::function<void(std::string_view)> warn)
        : folder_(std::move(folder)), warn_(std::move(warn)) {}

    // The map by its path or key. Stands until the next call.
    const MapGround& of(std::string_view map, Tick now);
    bool has(std::string_view map, Tick now);
    // Whether somebody can be there. A server without any maps has to believe its clients.
    bool may_exist(std::string_view map, Tick now) { return has(map, now) || count(now) == 0; }
    // How many maps there are.
    std::size_t count(Tick now);
    // Who stays on his tile, by map key.
    using People = std::unordered_map<std::string, std::vector<Tile>>;
    void set_people(People people);

private:
    struct Entry {
        WatchedFile file;
        MapGround ground;
    };
    void list_files(Tick now);
    void tell_missing(std::string_view map, bool town_is_there);

    fs::path folder_;
    std::function<void(std::string_view)> warn_;
    std::set<std::string> told_missing_; // map keys
    Tick listed_{};
    std::unordered_map<std::string, Entry> entries_; // by map key: file names may have any letter case
    People people_;
    MapGround open_country_;
};

} // namespace qm
