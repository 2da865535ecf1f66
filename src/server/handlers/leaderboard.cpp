#include "server/handlers/leaderboard.h"

#include "server/handlers/request.h"

namespace qm {

void handle_leaderboard_request(const Request& request) {
    GameServer& server = request.server;
    const std::string line = server.top_lists.answer(server.players, request.player, request.now);
    request.session.allowance.spend(line.size());
    server.outbox.send(request.session, line);
}

} // namespace qm
