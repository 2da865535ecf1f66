#pragma once

#include "base/expiring_map.h"
#include "server/moment.h"

namespace qm {

struct Request;

// Players whose skill points were just given back by the staff. What their clients still report of the old tree is
// older than that.
class RespecLocks {
public:
    void lock(const std::string& player, Tick now) { locked_.put(player, true, now); }
    bool locked(const std::string& player, Tick now) const { return locked_.find(player, now).has_value(); }

private:
    ExpiringMap<std::string, bool, Tick> locked_{std::chrono::seconds(8)};
};

// "player_update": what a client reports of its character goes into the record, and from there to everybody. A full
// update is the whole character with his place; one of progress alone names a few fields.
void handle_player_update(const Request& request);

} // namespace qm
