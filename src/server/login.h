// The way into the game: "register", "login" and "request_player_list".
#pragma once

#include "server/dispatch.h"

namespace qm {

void handle_register(const Visit& visit);
void handle_login(const Visit& visit);
void handle_player_list(const Visit& visit);

} // namespace qm
