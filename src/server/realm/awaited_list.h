#pragma once

#include <memory>

#include "server/common/session_id.h"
#include "server/lines/allowance.h"

namespace qm {

// One of the long lists that a client has asked for and not got yet.
struct AwaitedList {
    enum class Kind { players, looks, auctions, best }; // who is online, briefly or in full; what is for sale; the best

    SessionId client;
    Kind kind;
    // What the lists of his address have left, and his own. They are at hand, since hundreds may wait.
    std::shared_ptr<Purse> home, own;
};

} // namespace qm
