// What changes on a character goes to the others as a "player_update": to each of them, what concerns him.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

class GameServer;
class PlayerRecord;

// The members of the player's party, or he alone.
std::vector<std::string> companions(const GameServer& server, const std::string& player);

// Tells a player's companions all of these fields, himself too when `himself` says so, and everybody else those that
// strangers may know.
void tell_of(GameServer& server, const PlayerRecord& player, const json::object& fields, bool himself = true);

// Makes somebody who has just joined a party and its other members known to each other: until now they have heard what
// strangers hear.
void make_known_to_party(GameServer& server, const PlayerRecord& newcomer);

} // namespace qm
