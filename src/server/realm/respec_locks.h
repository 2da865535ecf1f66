#pragma once

#include <string>

#include "base/clock.h"
#include "base/expiring_map.h"

namespace qm {

// Players whose skill points were just given back by the staff. What their clients still report of the old tree is
// older than that.
class RespecLocks {
public:
    void lock(const std::string& player, Tick now) { locked_.put(player, true, now); }
    bool locked(const std::string& player, Tick now) const { return locked_.find(player, now).has_value(); }

private:
    ExpiringMap<std::string, bool, Tick> locked_{std::chrono::seconds(8)};
};

} // namespace qm
