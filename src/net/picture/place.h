#pragma once

#include <cstdint>

#include "characters/player.h"
#include "model/map_id.h"
#include "model/tile.h"

namespace qm {

struct Place {
    MapId map;
    Tile tile;
    bool operator==(const Place&) const = default;
};

inline Tile tile_of(const Player& player) { return {player.x, player.y}; }
inline Place place_of(const Player& player) { return {MapId(player.map), tile_of(player)}; }

// The tile next to this one.
constexpr Tile next_tile(Tile from, Direction way) {
    switch (way) {
        case Direction::down:
            return {from.x, from.y + 1};
        case Direction::up:
            return {from.x, from.y - 1};
        case Direction::right:
            return {from.x + 1, from.y};
        case Direction::left:
            return {from.x - 1, from.y};
    }
    return from;
}

} // namespace qm
