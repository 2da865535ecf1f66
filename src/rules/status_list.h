// The statuses of somebody as a player reads them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "model/tally.h"

namespace qm {

// "plasma_burst" is "Plasma Burst".
std::string status_label(std::string_view name);

struct ActiveStatus {
    std::string label;
    std::int64_t turns;
    bool operator==(const ActiveStatus&) const = default;
};

// The statuses of the status table in its order, then all others by name. Each stands once, with the most turns that
// any of its spellings has; counters that are no turns, such as "bleed_stacks", are left out.
std::vector<ActiveStatus> active_statuses(const Tally& statuses);

} // namespace qm
