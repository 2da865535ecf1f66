#pragma once

#include <string>
#include <vector>

namespace qm {

class GameServer;
class PlayerRecord;

// The others of the player's party who are online, in the order of its roster. Nobody for somebody without a party.
std::vector<PlayerRecord*> companions_of(const GameServer& server, const std::string& player);

} // namespace qm
