// Who is online, for the login form and the list of players.
#pragma once

#include "base/clock.h"

namespace qm {

class GameServer;
struct Visit;

// "request_player_list". A list is dear and anybody may ask, so the login form gets one in 500 ms and a player in 100;
// requests that come sooner wait, and share the next one.
void handle_player_list(const Visit& visit);
void send_awaited_player_lists(GameServer& server, Tick now);

} // namespace qm
