// What becomes of a player who has no hit points left.
#pragma once

#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Request;

// Puts the player into the inn where he last rested, healed to full. Nothing happens when that was done a moment ago.
void revive_at_inn(GameServer& server, PlayerRecord& player, Moment now);

// Revives the player at the inn, unless somebody of his party still stands and could help him, or his fight is not
// over. Says whether it came to that.
bool revive_when_alone(GameServer& server, PlayerRecord& player, Moment now);

} // namespace qm
