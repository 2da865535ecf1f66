#pragma once

#include <string>
#include <vector>

#include "base/clock.h"
#include "base/json.h"
#include "base/random.h"

namespace qm {

class MonsterTable;

// What the enemies of one victory may leave behind. Each member draws for himself.
class Loot {
public:
    // The enemies as the leader names them. Their own drops count only where the table has none.
    Loot(const json::array& enemies, MonsterTable& table, double multiplier, Tick now);

    // Whoever is dropped anything keeps at least one item of it.
    json::array roll(const std::string& member, Random& random) const;

private:
    struct Offer {
        json::value item;
        double chance = 1.0;
    };
    struct Source {
        std::vector<Offer> offers;
        bool boss = false; // leaves exactly one item, and the chances are weights
    };

    static std::vector<Offer> read_offers(const json::array& drops);
    static const json::value* pick_one(const std::vector<Offer>& offers, Random& random);
    json::array dropped(Random& random) const;

    std::vector<Source> sources_;
    double keep_chance_ = 0;
};

} // namespace qm
