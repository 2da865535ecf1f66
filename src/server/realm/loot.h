#pragma once

#include <string>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "server/realm/monster_table.h"

namespace qm {

// What the enemies of one victory may leave behind. Each member draws for himself.
class Loot {
public:
    // The bounties in `beaten` must outlive the loot.
    Loot(std::vector<const Bounty*> beaten, double multiplier);

    // What drops for a member. Whoever is dropped anything keeps at least one item of it.
    json::array roll(const std::string& member, Random& random) const;

private:
    json::array dropped(Random& random) const;

    std::vector<const Bounty*> beaten_;
    double keep_chance_;
};

} // namespace qm
