// Every way between two maps leads there and back, and whoever starts in Wendlemoor gets to everything that can be
// used.
#include <algorithm>
#include <deque>

#include "check/world.h"
#include "maps/crowns.h"
#include "maps/foreground.h"

namespace check {
namespace {

constexpr std::string_view START = "wendlemoor", PRISON = "jail";
constexpr Point FIRST_TILE{12, 6}, IN_THE_CELL{4, 4};

// Who walks onto a pad makes one more step on the other side.
void check_arrival(const Map& map, Point pad, std::string_view link, const Target& target, Report& report) {
    for (const Point step : STEPS) {
        const Point before{pad.x - step.x, pad.y - step.y}, there = target.tile + step;
        const bool leaving = map.free(before) && !map.pad(before) && !map.free(pad + step);
        if (leaving && (!target.map->free(there) || target.map->pad(there) || target.map->taken(there)))
            report.add("who takes the pad ", link, " at ", map.id, pad, " arrives at ", target.map->id, there,
                       ", which is not free");
    }
}

void check_pads(const World& world, Report& report) {
    std::set<std::string, std::less<>> pads;
    for (const auto& [id, map] : world.maps()) {
        if (world.is_winter_version(map)) continue;
        for (const auto& [x, y, link] : map.document.teleports()) {
            const Point at{x, y};
            if (!pads.insert(link).second) report.add(id, at, " has a second pad for the link ", link);
            if (!map.free(at)) report.add(id, at, " has the pad ", link, " inside a wall");
            const std::optional<Target> target = world.target_of(link);
            if (!target) {
                report.add(id, at, " has the pad ", link, ", for which teleport_links.json has no target");
                continue;
            }
            if (!target->map) {
                report.add(id, at, " has the pad ", link, " to a map that does not exist");
                continue;
            }
            const std::string* back = target->map->pad(target->tile);
            const std::optional<Target> home = back ? world.target_of(*back) : std::nullopt;
            if (!home || home->map != &map || home->tile != at)
                report.add(id, at, " has the pad ", link, ", and no way back from ", target->map->id, target->tile);
            check_arrival(map, at, link, *target, report);
        }
    }
    for (const auto& [link, target] : world.table("teleport_links.json"))
        if (!pads.contains(std::string_view(link))) report.add("the link ", std::string_view(link), " has no pad");
}

class Walk {
public:
    explicit Walk(const World& world) : world_(world) {
        if (const Map* start = world.map(START)) visit(*start, FIRST_TILE);
        if (const Map* prison = world.map(PRISON)) visit(*prison, IN_THE_CELL);
        while (!open_.empty()) {
            const auto [map, tile] = open_.front();
            open_.pop_front();
            for (const Point step : STEPS) go(*map, tile + step, step);
        }
    }

    bool been_in(const std::string& map) const { return seen_.contains(map); }
    bool been_at(const std::string& map, Point tile) const {
        const auto tiles = seen_.find(map);
        return tiles != seen_.end() && tiles->second.contains({tile.x, tile.y});
    }
    bool been_beside(const std::string& map, Point tile) const {
        return std::any_of(STEPS.begin(), STEPS.end(), [&](Point step) { return been_at(map, tile + step); });
    }

private:
    void visit(const Map& map, Point tile) {
        if (seen_[map.id].insert({tile.x, tile.y}).second) open_.push_back({&map, tile});
    }

    void go(const Map& map, Point tile, Point step) {
        if (!map.free(tile) || map.taken(tile)) return;
        const std::string* link = map.pad(tile);
        if (!link) return visit(map, tile);
        seen_[map.id].insert({tile.x, tile.y});
        const std::optional<Target> target = world_.target_of(*link);
        if (!target || !target->map) return;
        const auto open = [&](Point there) {
            return target->map->free(there) && !target->map->pad(there) && !target->map->taken(there);
        };
        std::vector<Point> landings{target->tile + step};
        for (const Point beside : STEPS) landings.push_back(target->tile + beside);
        const auto landing = std::find_if(landings.begin(), landings.end(), open);
        visit(*target->map, landing == landings.end() ? target->tile : *landing);
    }

    const World& world_;
    std::map<std::string, std::set<std::pair<int, int>>> seen_;
    std::deque<std::pair<const Map*, Point>> open_;
};

// The minimap covers the first tiles of a map, over which the view never moves on.
constexpr int MINIMAP = 6, MINIMAP_OF_ROOMS = 3;
constexpr std::size_t BEHIND_A_SHELF = 2; // tiles where one may vanish for a moment

// Nobody can stay where he doesn't see himself.
void check_hideouts(const World& world, const Walk& walk, Report& report) {
    const std::set<std::string, std::less<>> rooms = world.list("night_excluded_maps.json");
    for (const auto& [id, map] : world.maps()) {
        const std::string plain = world.is_winter_version(map) ? id.substr(0, id.size() - WINTER.size()) : id;
        const int minimap = rooms.contains(plain) ? MINIMAP_OF_ROOMS : MINIMAP;
        std::vector<Point> unseen, covered;
        for (int y = 0; y < map.document.height(); ++y)
            for (int x = 0; x < map.document.width(); ++x) {
                const Point tile{x, y};
                if (!walk.been_at(plain, tile)) continue;
                if (x < minimap && y < minimap && !map.pad(tile)) covered.push_back(tile);
                if (maps::hides_all(world.over(map, tile), world.over(map, {x, y - 1})))
                    unseen.push_back(tile);
            }
        for (const auto& group : maps::groups_of(covered))
            report.add(id, group.front(), " lies under the minimap; such tiles: ", static_cast<int>(group.size()));
        for (const auto& group : maps::groups_of(unseen))
            if (group.size() > BEHIND_A_SHELF)
                report.add(id, group.front(), " hides whoever stands there; such tiles: ",
                           static_cast<int>(group.size()));
    }
}

// Wherever one gets to, one is on the screen.
void check_standing(const World& world, const Walk& walk, Report& report) {
    const std::set<std::string, std::less<>> rooms = world.list("night_excluded_maps.json");
    for (const auto& [id, map] : world.maps()) {
        const bool winter = world.is_winter_version(map);
        const std::string plain = id.substr(0, id.size() - (winter ? WINTER.size() : 0));
        const int width = map.document.width(), height = map.document.height();
        const int covered = height - (rooms.contains(plain) ? maps::ROOMS_FOREGROUND : maps::FOREGROUND);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const Point tile{x, y};
                if (!walk.been_at(plain, tile)) continue;
                if (!winter && y >= covered) report.add(id, tile, " lies under the game's bar");
                if (map.pad(tile)) continue;
                if (!winter && (x == 0 || y == 0 || x == width - 1 || y == height - 1))
                    report.add(id, tile, " lies at the edge of the map and is no way out");
            }
    }
}

void check_reach(const World& world, const Walk& walk, Report& report) {
    for (const auto& [id, map] : world.maps()) {
        if (world.is_winter_version(map)) continue;
        if (!walk.been_in(id)) {
            report.add(id, " can't be reached from ", START, FIRST_TILE);
            continue;
        }
        const qm::MapDocument& document = map.document;
        for (const auto& [x, y, link] : document.teleports())
            if (!walk.been_at(id, {x, y})) report.add(id, Point{x, y}, " has the pad ", link, ", which nobody gets to");
        for (const auto& [x, y, boss] : document.bosses())
            if (!walk.been_at(id, {x, y})) report.add(id, Point{x, y}, " has the boss ", boss, ", whom nobody gets to");
        for (const auto& [x, y, cell] : document.interactive())
            if (!walk.been_beside(id, {x, y}))
                report.add(id, Point{x, y}, " has a ", cell.node() ? cell.node()->skill + " node" : "door",
                           " that nobody gets to");
        int lost = 0;
        Point first;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                if (document.encounter(x, y) && map.free({x, y}) && !map.taken({x, y}) && !walk.been_at(id, {x, y}) &&
                    lost++ == 0)
                    first = {x, y};
        if (lost) report.add(id, first, " is for monsters, but nobody gets there; such tiles: ", lost);
    }
    for (const Person& person : world.people())
        if (const Map* map = world.map(person.map);
            map && walk.been_in(map->id) && !walk.been_beside(map->id, person.tile))
            report.add(person.name, " at ", person.map, person.tile, " can't be reached");
}

} // namespace

void check_ways(const World& world, Report& report) {
    check_pads(world, report);
    const Walk walk(world);
    check_reach(world, walk, report);
    check_standing(world, walk, report);
    check_hideouts(world, walk, report);
}

} // namespace check
