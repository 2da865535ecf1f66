// Who is online, for the login form and the list of players.
#pragma once

#include "base/clock.h"

namespace qm {

class GameServer;
struct Visit;

// "request_player_list". A list is dear and anybody may ask, so a connection gets one in 100 ms; requests that come
// sooner wait, and share the next one.
void handle_player_list(const Visit& visit);
void send_awaited_player_lists(GameServer& server, Tick now);

} // namespace qm
