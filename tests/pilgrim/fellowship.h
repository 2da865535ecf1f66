#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pilgrim/body.h"

namespace qm {

// What he is up to.
struct Aim {
    std::string monster; // empty: whoever lives there
    MapId map;
    std::optional<Place> lair; // of a boss
    double suffers = 0;        // as a share of his hit points, in one fight
    std::int64_t potions = 0;  // that it takes
    std::int64_t elixirs = 0;  // the same
};

// Those who walk together; somebody who walks alone is one of them, too. What they tell each other stands here.
struct Fellowship {
    std::vector<Body*> members; // the leader first
    int errands = 0;            // counts how often he has sent everybody to town
    Aim aim;                    // for which they are to get ready there

    double size() const { return static_cast<double>(members.size()); }
};

} // namespace qm
