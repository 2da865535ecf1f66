#pragma once

#include "app/client_context.h"

namespace qm {

// The whole client as a script: log in, play, and again. It ends when the player closes the window.
asio::awaitable<void> login_loop(ClientContext& context);

} // namespace qm
