// The long lists: who is online, what is for sale, and the best of all. Together they have a part of the host's line,
// and wait for it. First comes whose address has had least, and within it who himself has; asking again changes
// nothing.
#pragma once

#include "server/common/moment.h"

namespace qm {

class GameServer;
struct Request;
struct Visit;

void handle_player_list(const Visit& visit);
void handle_auction_snapshot(const Request& request);
void handle_leaderboard_request(const Request& request);

void send_awaited_lists(GameServer& server, Moment now);

} // namespace qm
