/*
 * Finds ways for monsters by an A* search over a grid with one cell for each tile of the map.
 * `map_shown` has to size that grid before any cell is looked at. `search` moves a blocked goal to
 * one of its sides, takes tiles from a heap, the most promising first, and notes in each cell from
 * which side it was entered. `trace` then follows these notes back to the start.
 */
#include "world/monsters/paths.h"

#include <algorithm>
#include <functional>

namespace qm {
namespace {

// A tile that waits to be looked at, as one number by which the most promising comes first: the length of the whole
// way, the rest of it, and then the place, as seen from the start.
struct Candidate {
    static constexpr std::int64_t FARTHEST = 127;

    // From a start at (10,10), the tile (12,9) with cost 3 and rest 4 is packed as 7, 4, 129 and
    // 126. Eight bits hold an offset as long as no way is longer than 127 steps.
    std::int64_t packed(Tile start) const {
        return (cost + rest) << 40 | rest << 16 | (tile.x - start.x + FARTHEST) << 8 | (tile.y - start.y + FARTHEST);
    }
    static Candidate unpacked(std::int64_t number, Tile start) {
        const std::int64_t rest_of_it = number >> 16 & 0xFFFFFF;
        return {rest_of_it,
                (number >> 40) - rest_of_it,
                {start.x + (number >> 8 & 0xFF) - FARTHEST, start.y + (number & 0xFF) - FARTHEST}};
    }

    std::int64_t rest, cost;
    Tile tile;
};

} // namespace

void MonsterPaths::map_shown(const MapDocument& map) {
    width_ = map.width();
    cells_.assign(static_cast<std::size_t>(width_ * map.height()), {});
    for (const auto& [x, y, link] : map.teleports()) cells_[place({x, y})].pad = true;
}

// Who can't get onto a tile goes to its nearest side.
Tile MonsterPaths::reachable_goal(Tile from, Tile goal) const {
    if (walkable(goal)) return goal;
    Tile best = goal;
    for (const Tile side : neighbours(goal)) {
        // While `best` is still the goal, no side has been found. Equal sides keep the earlier
        // one.
        if (walkable(side) && (best == goal || steps_between(from, side) < steps_between(from, best))) best = side;
    }
    return best;
}

void MonsterPaths::trace(Tile from, Tile end, std::vector<Tile>& way) const {
    // Opposite neighbours stand in pairs, so flipping the lowest bit leads back: a tile entered by
    // 0, to the right, is left by 1.
    for (Tile tile = end; tile != from; tile = neighbours(tile)[cell(tile).entered_by ^ 1u]) way.push_back(tile);
}

bool MonsterPaths::search(Tile from, Tile goal, Effort effort, std::vector<Tile>& way) {
    way.clear();
    goal = reachable_goal(from, goal);
    Tile nearest = from;
    std::int64_t least_rest = steps_between(from, goal);

    Cell& start = cells_[place(from)];
    // Sets no whole new cell, since the start may itself be a pad and has to stay one.
    start.search = ++search_;
    start.cost = 0;
    open_.assign(1, Candidate{least_rest, 0, from}.packed(from));
    for (int taken = 0; taken < effort.tiles && !open_.empty(); ++taken) {
        std::pop_heap(open_.begin(), open_.end(), std::greater());
        const Candidate here = Candidate::unpacked(open_.back(), from);
        open_.pop_back();
        if (here.rest <= 1) {
            trace(from, here.tile, way);
            return true;
        }
        if (here.cost >= effort.depth) continue;

        const std::array<Tile, 4> ways = neighbours(here.tile);
        for (std::uint8_t side = 0; side < ways.size(); ++side) {
            const Tile tile = ways[side];
            if (!walkable(tile)) continue;
            Cell& next = cells_[place(tile)];
            if (next.search == search_ && next.cost <= here.cost + 1) continue;
            // This also clears `pad`, which `walkable` has already found to be false.
            next = {.search = search_, .cost = static_cast<std::uint8_t>(here.cost + 1), .entered_by = side};
            const std::int64_t rest = steps_between(tile, goal);
            if (rest < least_rest) {
                least_rest = rest;
                nearest = tile;
            }
            open_.push_back(Candidate{rest, next.cost, tile}.packed(from));
            std::push_heap(open_.begin(), open_.end(), std::greater());
        }
    }
    trace(from, nearest, way);
    return false;
}

} // namespace qm
