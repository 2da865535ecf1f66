#include "server/store/map_grounds.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "rules/gathering.h"
#include "server/common/map_names.h"

namespace qm {
namespace {

// How soon a map counts that is added while the server runs.
constexpr auto LIST_EVERY = std::chrono::seconds(5);
// Clients can make up names without end.
constexpr std::size_t MOST_WARNINGS = 1000;

} // namespace

MapGround::MapGround(const MapDocument& map, const std::vector<Tile>& people) : MapGround(map.width(), map.height()) {
    bosses_ = map.bosses();
    marks_.resize(place({0, height_}));
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x) {
            if (map.collision(x, y)) marks_[place({x, y})] = WALL;
        }
    }
    for (const auto& [x, y, link] : map.teleports()) marks_[place({x, y})] |= PAD;
    mark_ways_out(people);
    for (const auto& [x, y, cell] : map.interactive()) {
        if (const DoorCell* door = cell.door()) marks_[place({x, y})] |= door->open ? DOOR | OPEN_DOOR : DOOR;
        const NodeCell* node = cell.node();
        const Practice* practice = node ? practice_of(node->skill) : nullptr;
        if (practice && practice->gathers()) { // an anvil is never empty
            rests_.append(x, y, std::chrono::milliseconds(std::max(node->respawn_ms, node->failure_ms)));
        }
    }
}

// Spreads from the pads over all that is no wall.
void MapGround::mark_ways_out(const std::vector<Tile>& people) {
    std::vector<Tile> reached;
    const auto reach = [&](Tile tile) {
        if (wall(tile) || (marks(tile) & WAY_OUT) != 0 || std::ranges::count(people, tile) > 0) return;
        marks_[place(tile)] |= WAY_OUT;
        reached.push_back(tile);
    };
    for (std::uint8_t& marks : marks_) marks &= static_cast<std::uint8_t>(~WAY_OUT);
    for (std::size_t i = 0; i < marks_.size(); ++i) {
        const auto at = static_cast<std::int64_t>(i);
        if ((marks_[i] & PAD) != 0) reach({at % width_, at / width_});
    }
    leads_on_ = !reached.empty();
    for (std::size_t i = 0; i < reached.size(); ++i) {
        const auto [x, y] = reached[i];
        for (const Tile next : {Tile{x, y - 1}, Tile{x + 1, y}, Tile{x, y + 1}, Tile{x - 1, y}}) reach(next);
    }
}

Tile MapGround::nearest_inside(Tile tile) const {
    return {bound<std::int64_t>(tile.x, 0, width_ - 1), bound<std::int64_t>(tile.y, 0, height_ - 1)};
}

std::optional<bool> MapGround::door(Tile tile) const {
    if ((marks(tile) & DOOR) == 0) return std::nullopt;
    return (marks(tile) & OPEN_DOOR) != 0;
}

std::optional<std::chrono::milliseconds> MapGround::longest_rest(Tile tile) const {
    const std::chrono::milliseconds* rest = rests_.at(tile.x, tile.y);
    return rest ? std::optional(*rest) : std::nullopt;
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

bool MapGrounds::has(std::string_view map, Tick now) {
    const std::string key = map_key(canonical_map_path(map));
    if (!entries_.contains(key)) list_files(now);
    return entries_.contains(key);
}

void MapGrounds::tell_missing(std::string_view map, bool town_is_there) {
    const std::string path = canonical_map_path(map);
    if (told_missing_.size() >= MOST_WARNINGS || !told_missing_.insert(map_key(path)).second) return;
    const std::string search = fmt::format("'{}' not found; tried ['{}']", map, path);
    warn_(town_is_there ? fmt::format("[MAP][RESOLVE][WARN] {} -> falling back to '{}'", search, START_MAP)
                        : fmt::format("[MAP][RESOLVE][ERR] {} and fallback '{}' is missing", search, START_MAP));
}

void MapGrounds::set_people(People people) {
    people_ = std::move(people);
    for (auto& [key, entry] : entries_) entry.ground.mark_ways_out(people_[key]);
}

const MapGround& MapGrounds::of(std::string_view map, Tick now) {
    const auto place = entries_.find(map_key(canonical_map_path(map)));
    if (place == entries_.end()) {
        if (has(map, now)) return of(map, now);
        const bool town_is_there = has(START_MAP, now);
        tell_missing(map, town_is_there);
        if (!town_is_there) return open_country_ = MapGround();
        const MapGround& town = of(START_MAP, now);
        return open_country_ = MapGround(town.width(), town.height());
    }
    Entry& entry = place->second;
    // A map that can't be read, because somebody is just writing it, stays as it was.
    entry.file.renew(now, "[MAP][RESOLVE][ERR]", [&](const std::string& text) {
        entry.ground = MapGround(MapDocument(text), people_[place->first]);
        log_line("[MAP][RESOLVE] '{}' -> '{}' | size=({},{})", map, entry.file.path().string(), entry.ground.width(),
                 entry.ground.height());
    });
    return entry.ground;
}

} // namespace qm
