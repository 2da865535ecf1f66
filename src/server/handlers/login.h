// The way into the game and the way out of it.
#pragma once

#include "server/handlers/request.h"

namespace qm {

void handle_login(const Visit& visit);

// A connection is gone, however that came: its player leaves his party, is saved, and the others hear of it.
void see_off(GameServer& server, SessionId id, Moment now);

} // namespace qm
