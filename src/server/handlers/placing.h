// How the server puts players somewhere without their asking.
#pragma once

#include <string_view>

#include "model/tile.h"
#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;

// The jail has no way out. So only the staff takes people there, and nobody follows his leader into it.
inline constexpr std::string_view JAIL = "data/maps/jail.json";
bool is_jail(std::string_view map);
// Where newcomers begin, and where those wake who can't stay where they were.
inline constexpr Tile TOWN_SQUARE{12, 6};

// The one way in which a command of the staff moves somebody: to the nearest tile with a way out, in a new epoch, with
// one "teleport" for everybody.
void place_by_staff(GameServer& server, PlayerRecord& player, std::string_view map, Tile tile, Moment now);

// At a change of season: everybody stays where he is, on a map that looks different now.
void place_everybody_anew(GameServer& server);

} // namespace qm
