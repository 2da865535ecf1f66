#pragma once

#include <string>

#include "base/clock.h"
#include "base/expiring_map.h"

namespace qm {

// From "inviter>invitee" to the time at which the invitation ends.
struct PartyInvitations : ExpiringMap<std::string, Tick, Tick> {
    static constexpr auto LIFETIME = std::chrono::seconds(30);
    PartyInvitations() : ExpiringMap(LIFETIME) {}
};

} // namespace qm
