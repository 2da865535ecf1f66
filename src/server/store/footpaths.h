// Ways from tile to tile for whoever the server moves. Who may stand where is the caller's to say.
#pragma once

#include <functional>
#include <optional>

#include "server/store/map_grounds.h"

namespace qm {

// The direction in which a step leads: 0 down, 1 up, 2 right, 3 left. Who stays where he is looks up.
std::int64_t facing(std::int64_t dx, std::int64_t dy);

using CanStand = std::function<bool(Tile)>;

// The free tile with the fewest steps to it, counted through walls as well; `from` itself when no other is free within
// this many.
Tile nearest_free(Tile from, int most_steps, const CanStand& free);

// The first tile of a shortest way that touches only free tiles; nothing when there is none, or no way to go.
std::optional<Tile> next_on_the_way(const MapGround& ground, Tile from, Tile to, const CanStand& free);

// Where somebody comes to stand whom his client, the server or an old record puts on this tile: there, when one can
// walk on to a pad, or the map has none. Else on the nearest tile from which one can.
Tile nearest_with_a_way_out(const MapGround& ground, Tile tile);

} // namespace qm
