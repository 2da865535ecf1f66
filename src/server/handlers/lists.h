// The long lists: who is online, what is for sale, and the best of all. Each is sent when `Budgets` have one left for
// the asker's address, to those who have waited longest; asking again meanwhile changes nothing.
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
