#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "model/map_document.h"
#include "model/tile.h"
#include "world/collision.h"

namespace qm {

// Right, left, down, up: the order in which monsters try their ways.
constexpr std::array<Tile, 4> neighbours(Tile tile) {
    return {{{tile.x + 1, tile.y}, {tile.x - 1, tile.y}, {tile.x, tile.y + 1}, {tile.x, tile.y - 1}}};
}
inline std::int64_t steps_between(Tile a, Tile b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

// Where monsters can go on the map that is shown, and how they get there. They open no door and step on no pad.
class MonsterPaths {
public:
    explicit MonsterPaths(const Collision& ground) : ground_(ground) {}

    void map_shown(const MapDocument& map);
    bool walkable(Tile tile) const { return !ground_.blocked(tile) && !cell(tile).pad; }
    // Another number whenever a way may have opened or closed.
    std::uint64_t revision() const { return ground_.revision(); }

    struct Effort {
        int depth, tiles; // the longest way (up to 127), and how many tiles are looked at
    };
    // Fills `way` with the tiles of a shortest way, the first step last. It ends beside the goal, so there is none for
    // somebody who stands there. False when the effort finds none: then it leads to the nearest tile that was seen.
    bool search(Tile from, Tile goal, Effort effort, std::vector<Tile>& way);

private:
    // What belongs to an older search counts as unseen, so nothing has to be cleared.
    struct Cell {
        std::uint32_t search = 0;
        std::uint8_t cost = 0, entered_by = 0; // as a place among the neighbours
        bool pad = false;
    };

    std::size_t place(Tile tile) const { return static_cast<std::size_t>(tile.y * width_ + tile.x); }
    const Cell& cell(Tile tile) const { return cells_[place(tile)]; }
    Tile reachable_goal(Tile from, Tile goal) const;
    void trace(Tile from, Tile end, std::vector<Tile>& way) const;

    const Collision& ground_;
    std::int64_t width_ = 0;
    std::vector<Cell> cells_;
    std::vector<std::int64_t> open_;
    std::uint32_t search_ = 0;
};

} // namespace qm
