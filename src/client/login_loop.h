#pragma once

#include "app/client_context.h"

namespace qm {

class Game;

// The whole client as a script: log in, play, and again. It ends when the player closes the window, or an update
// takes over.
asio::awaitable<void> login_loop(ClientContext& context);
// The middle part of `login_loop`: opens the screens that the game asks for, until the player wants to leave.
asio::awaitable<void> play_until_logout(ClientContext& context, Game& game);

} // namespace qm
