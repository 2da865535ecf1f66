#pragma once

#include <cstdint>

#include "base/json.h"

namespace qm {

// What a victory brings, to one member or to all. Each client adds its player's share by itself and reports what he has
// then. The server keeps the share until that report has come: whoever loses his line before gets it from the server.
struct Winnings {
    std::int64_t exp = 0, gold = 0;
    json::array loot;
};

} // namespace qm
