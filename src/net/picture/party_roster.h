#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/json.h"
#include "characters/party.h"
#include "net/picture/roster.h"

namespace qm {

// The local player's party, as the server last named it. Who is alone is a party of one.
class PartyRoster {
public:
    const Party& party() const { return party_; }
    // Whether somebody is in the party, even if he isn't known yet. Nobody is when the local player is alone.
    bool names(std::string_view id) const { return std::find(ids_.begin(), ids_.end(), id) != ids_.end(); }

    // "party_update". One that is older than what is known changes nothing.
    void read(const json::object& packet, const Roster& people);
    // Members may be named before they are known: they take their place when they are.
    void rebuild(const Roster& people);

    // Lets a new count of revisions begin.
    void forget_revisions() { revisions_.clear(); }

private:
    std::vector<std::string> ids_;                  // the leader first; empty when there is no party
    std::map<std::string, std::int64_t> revisions_; // by leader
    Party party_;
};

} // namespace qm
