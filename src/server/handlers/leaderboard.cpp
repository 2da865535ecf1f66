#include "server/handlers/leaderboard.h"

#include "server/handlers/request.h"

namespace qm {

void handle_leaderboard_request(const Request& request) {
    GameServer& server = request.server;
    server.outbox.send(request.session, server.top_lists.answer(server.players, request.player, request.now));
}

} // namespace qm
