#pragma once

#include <string>

#include "app/client_context.h"

namespace qm {

// What the form opens with when the player was in the game just now, and didn't mean to leave.
struct FormStart {
    std::string message, name;
    bool line_was_lost = false; // the form says so itself, and needs no message
};

// Looks for a new build, then shows the login form before the town until somebody is logged in; new players make their
// character on the way. False when instead a new build waits for this program to end.
asio::awaitable<bool> log_in(ClientContext& context, FormStart start);

} // namespace qm
