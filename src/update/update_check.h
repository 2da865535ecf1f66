#pragma once

#include <string>

#include "app/client_context.h"

namespace qm {

enum class UpdateWish {
    if_different, // before every login; only Windows is offered a build, since the server has no other
    forced,       // "Repatch": the current build without a question, whatever its version
};

// Whether the server's build runs on this system.
bool can_be_updated(const System& system);

struct UpdateOutcome {
    bool ends_program = false; // a new build has been saved, and waits for this one to end
    std::string failure;       // logged already; empty when there was none
};

// Asks the server for its current build, and fetches it. The pictures of that open above whatever screen is open.
asio::awaitable<UpdateOutcome> autopatch_before_login(ClientContext& context, UpdateWish wish);

} // namespace qm
