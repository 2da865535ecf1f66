#pragma once

#include <fmt/format.h>

#include <chrono>
#include <string>
#include <string_view>

#include "model/map_id.h"
#include "model/tile.h"

namespace qm {

// How long a beaten boss stays away from his tile, for everybody.
inline constexpr std::chrono::milliseconds BOSS_COOLDOWN = std::chrono::minutes(5);

// What packets and records call the cooldown of the boss on this tile: the same boss on two tiles has two.
inline std::string boss_key(const MapId& map, std::string_view boss, Tile tile) {
    return fmt::format("{}:{}:{}:{}", map.text(), boss, tile.x, tile.y);
}

} // namespace qm
