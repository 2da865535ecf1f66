#include "server/store/map_grounds.h"

#include "base/log.h"
#include "base/numbers.h"
#include "server/common/map_names.h"

namespace qm {
namespace {

// How soon a map counts that is added while the server runs.
constexpr auto LIST_EVERY = std::chrono::seconds(5);

MapGround read_ground(const fs::path& file) {
    MapGround ground;
    guarded("[MAP][RESOLVE][ERR] " + file.string(),
            [&] { ground = MapGround(MapDocument(read_file(file).value_or(""))); });
    return ground;
}

} // namespace

MapGround::MapGround(const MapDocument& map) : MapGround(map.width(), map.height()) {
    marks_.resize(place({0, height_}));
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x) {
            if (map.collision(x, y)) marks_[place({x, y})] = WALL;
        }
    }
    for (const auto& [x, y, link] : map.teleports()) marks_[place({x, y})] |= PAD;
    for (const auto& [x, y, cell] : map.interactive()) {
        if (const DoorCell* door = cell.door()) marks_[place({x, y})] |= door->open ? DOOR | OPEN_DOOR : DOOR;
    }
}

Tile MapGround::nearest_inside(Tile tile) const {
    return {bound<std::int64_t>(tile.x, 0, width_ - 1), bound<std::int64_t>(tile.y, 0, height_ - 1)};
}

std::optional<bool> MapGround::door(Tile tile) const {
    if ((marks(tile) & DOOR) == 0) return std::nullopt;
    return (marks(tile) & OPEN_DOOR) != 0;
}

void MapGrounds::list_files(Tick now) {
    if (listed_ != Tick{} && now - listed_ < LIST_EVERY) return;
    listed_ = now;
    std::error_code missing;
    for (const auto& file : fs::directory_iterator(folder_, missing)) {
        if (file.path().extension() != ".json") continue;
        entries_.try_emplace(map_key(file.path().filename().string()), Entry{WatchedFile(file.path()), {}});
    }
}

std::size_t MapGrounds::count(Tick now) {
    list_files(now);
    return entries_.size();
}

const MapGround& MapGrounds::of(std::string_view map, Tick now) {
    const std::string key = map_key(canonical_map_path(map));
    auto place = entries_.find(key);
    if (place == entries_.end()) {
        list_files(now);
        place = entries_.find(key);
    }
    if (place == entries_.end()) {
        if (key == map_key(START_MAP)) return open_country_ = MapGround();
        const MapGround& town = of(START_MAP, now);
        return open_country_ = MapGround(town.width(), town.height());
    }
    Entry& entry = place->second;
    if (entry.file.is_new(now)) entry.ground = read_ground(entry.file.path());
    return entry.ground;
}

} // namespace qm
