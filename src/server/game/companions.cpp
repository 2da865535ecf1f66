#include "server/game/companions.h"

#include "server/game/game_server.h"

namespace qm {

std::vector<PlayerRecord*> companions_of(const GameServer& server, const std::string& player) {
    std::vector<PlayerRecord*> companions;
    for (const std::string& member : server.parties.members(player)) {
        PlayerRecord* other = member == player ? nullptr : server.players.find(member);
        if (other) companions.push_back(other);
    }
    return companions;
}

} // namespace qm
