#pragma once

#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "model/tile.h"
#include "server/common/map_names.h"
#include "server/store/player_record.h"

namespace qm {

// Whether somebody can touch what is on that tile: he stands beside it. His client may be some steps ahead, and a tree
// falls when he has gone on already, so it counts up to a few tiles away.
inline bool can_reach(const PlayerRecord& player, std::string_view map, Tile tile) {
    constexpr std::int64_t REACH = 6;
    return map_key(map) == player.map_key() && std::abs(tile.x - player.x()) <= REACH &&
           std::abs(tile.y - player.y()) <= REACH;
}

} // namespace qm
