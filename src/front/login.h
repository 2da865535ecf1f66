#pragma once

#include <string>

#include "front/client_context.h"

namespace qm {

// Shows the login form before the town until somebody is logged in; new players make their character on the way. The
// form opens with what the player should know, such as why he is here again.
asio::awaitable<void> log_in(ClientContext& context, std::string message);

} // namespace qm
