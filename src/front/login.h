#pragma once

#include <string>

#include "app/client_context.h"

namespace qm {

// What the form opens with when the player was in the game just now, and didn't mean to leave.
struct FormStart {
    std::string message, name;
};

// Shows the login form before the town until somebody is logged in; new players make their character on the way.
asio::awaitable<void> log_in(ClientContext& context, FormStart start);

} // namespace qm
