#include "server/handlers/leaderboard.h"

#include "server/handlers/request.h"

namespace qm {
namespace {

// An open panel asks every five seconds, and full lists are as much as the allowance gains in that time, or more. They
// fill nobody's line but the asker's, so a part of them is enough to stop one who asks without end.
constexpr std::size_t CHARGED_ONE_BYTE_IN = 4;

} // namespace

void handle_leaderboard_request(const Request& request) {
    GameServer& server = request.server;
    const std::string& line = server.top_lists.answer(server.players, request.player, request.now);
    request.session.allowance.spend(line.size() / CHARGED_ONE_BYTE_IN);
    server.outbox.send(request.session, line);
}

} // namespace qm
