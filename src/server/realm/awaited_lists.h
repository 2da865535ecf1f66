#pragma once

#include "server/common/session_id.h"

namespace qm {

// Which of the long lists a client has asked for and not got yet.
struct AwaitedLists {
    SessionId client;
    bool players = false, looks = false; // who is online, and how they look
    bool auctions = false, best = false;

    bool any() const { return players || looks || auctions || best; }
};

} // namespace qm
