#pragma once

#include "server/common/session_id.h"

namespace qm {

// One of the long lists that a client has asked for and not got yet.
struct AwaitedList {
    enum class Kind { players, looks, auctions, best }; // who is online, briefly or in full; what is for sale; the best

    SessionId client;
    Kind kind;
    bool operator==(const AwaitedList&) const = default;
};

} // namespace qm
