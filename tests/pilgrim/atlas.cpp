/*
 * Builds a picture of the whole world from the game's own files and answers questions of the way
 * in it. The constructor follows the pads from one town until no new map turns up, and keeps pads,
 * bosses and nodes of each. The other methods only read this. Ways between maps and ways over one
 * map are both found by breadth-first search, so the first arrival is the shortest.
 */
#include "pilgrim/atlas.h"

#include <algorithm>
#include <deque>

#include "rules/gathering.h"
#include "world/monsters/paths.h"

namespace qm {

Atlas::Atlas(const Assets& assets) {
    const json::value links = assets.read_json("teleport_links.json"), haunts = assets.read_json("map_monsters.json");
    read(assets, MapId("wendlemoor"), links.as_object());
    for (const auto& [map, entry] : haunts.as_object()) {
        Haunt haunt{.map = MapId(map)};
        for (const json::value& name : entry.at("monsters").as_array()) haunt.monsters.emplace_back(name.as_string());
        if (const json::array* count = find_array(entry.as_object(), "count")) {
            // The last number is taken as the highest, so [1, 3] gives 3. Without a count it stays
            // at 1, and an empty list is not allowed.
            haunt.most = static_cast<int>(count->back().as_int64());
        }
        haunts_.push_back(std::move(haunt));
    }
}

// And whatever can be reached from there.
void Atlas::read(const Assets& assets, const MapId& map, const json::object& links) {
    if (pages_.contains(map)) return;
    // The page is entered before its pads are followed. Two maps that lead to each other would
    // otherwise call this without end.
    Page& page = pages_[map];
    const MapDocument document(assets.read_text("maps/" + std::string(map.text()) + ".json"));
    for (const auto& [x, y, link] : document.teleports()) {
        const json::object& target = links.at(link).at("target").as_object();
        page.pads.push_back({{x, y}, MapId(text_or(target, "map", ""))});
    }
    for (const auto& [x, y, boss] : document.bosses()) lairs_.push_back({{map, {x, y}}, boss});
    for (const auto& [x, y, cell] : document.interactive()) {
        if (const NodeCell* node = cell.node()) page.nodes.emplace_back(Tile{x, y}, *node);
    }
    for (const Pad& pad : std::vector(page.pads)) read(assets, pad.leads_to, links);
}

int Atlas::distance(const MapId& from, const MapId& to) const {
    // Holds the distances and also marks what was seen: emplace refuses a known map, so none is
    // queued twice.
    std::map<MapId, int> found{{from, 0}};
    for (std::deque<MapId> open{from}; !open.empty(); open.pop_front()) {
        const MapId map = open.front();
        if (map == to) return found.at(map);
        for (const Pad& pad : pages_.at(map).pads) {
            if (found.emplace(pad.leads_to, found.at(map) + 1).second) open.push_back(pad.leads_to);
        }
    }
    return -1;
}

std::vector<Tile> Atlas::exits(const MapId& from, const MapId& to) const {
    const int whole = distance(from, to);
    std::vector<Tile> tiles;
    for (const Pad& pad : pages_.at(from).pads) {
        // A pad is right when it brings him exactly one map nearer, from 3 to 2 for instance. The
        // test for more than 0 matters when he is already there: a map with no way back has
        // distance -1, which would equal 0 - 1.
        if (whole > 0 && distance(pad.leads_to, to) == whole - 1) tiles.push_back(pad.tile);
    }
    return tiles;
}

std::vector<Place> Atlas::nodes(std::string_view skill, std::string_view item) const {
    std::vector<Place> places;
    for (const auto& [map, page] : pages_) {
        for (const auto& [tile, node] : page.nodes) {
            const Practice* practice = practice_of(node.skill);
            if (!practice || practice->name != skill) continue;
            if (item.empty() || yield_of(node, *practice).item == item) places.push_back({map, tile});
        }
    }
    return places;
}

std::vector<Tile> way_to(const Collision& ground, const MapDocument& map, Tile from, const std::vector<Tile>& goals) {
    const auto place = [&](Tile tile) { return static_cast<std::size_t>(tile.y * map.width() + tile.x); };
    const auto is_goal = [&](Tile tile) { return std::ranges::find(goals, tile) != goals.end(); };
    // The bounds come first, since the lookups after them need a tile on the map. Fixed walls stop
    // him even at a goal, while doors, pads and bosses stop him only where they are not the goal.
    const auto may_enter = [&](Tile tile) {
        const int x = static_cast<int>(tile.x), y = static_cast<int>(tile.y);
        if (!map.contains(x, y) || map.collision(x, y)) return false;
        if (is_goal(tile)) return true;
        return !ground.blocked(tile) && !map.teleports().at(x, y) && !map.bosses().at(x, y);
    };
    std::vector<Tile> came_from(static_cast<std::size_t>(map.width() * map.height()), Tile{-1, -1});
    // The start counts as its own predecessor, so that it is not entered again. It is not checked
    // by may_enter, so he may set out from a pad.
    came_from[place(from)] = from;
    for (std::deque<Tile> open{from}; !open.empty(); open.pop_front()) {
        Tile tile = open.front();
        if (is_goal(tile)) {
            std::vector<Tile> way;
            // Goes back from the goal and leaves the start out; at a goal already, the way is
            // empty.
            for (; tile != from; tile = came_from[place(tile)]) way.push_back(tile);
            std::ranges::reverse(way);
            return way;
        }
        for (const Tile next : neighbours(tile)) {
            // may_enter has to come first, because place gives no valid index for a tile outside
            // the map.
            if (!may_enter(next) || came_from[place(next)] != Tile{-1, -1}) continue;
            came_from[place(next)] = tile;
            open.push_back(next);
        }
    }
    return {};
}

} // namespace qm
