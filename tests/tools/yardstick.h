#pragma once

#include <cstdint>
#include <string_view>

#include "battle/fighters.h"
#include "rules/skilltree_catalog.h"
#include "tools/sparring.h"

namespace qm {

// Whom one meets at that level, and how many at once.
struct Meeting {
    std::int64_t level;
    const char* foe;
    int number;
};

// What an ability does beside the attack that costs nothing: somebody of that class and level, in the best gear of the
// shops, before enemies who never fall.
class Yardstick {
public:
    Yardstick(Sparring& ring, std::string_view jobclass, const Meeting& meeting);

    // The hit points that an attack takes.
    double attack() const { return attack_; }
    // Of somebody who has slept.
    std::int64_t mana() const { return mana_; }
    // The hit points that a turn of it takes, for each that an attack takes. Charging counts as turns. What strikes
    // once for each wound finds the two that the ability before it leaves.
    double measure(const AbilitySpec& spec);
    // What it takes from one enemy with every boost and all the luck there is.
    std::int64_t hardest_blow(const AbilitySpec& spec);
    // The skill points that it takes with all that it requires.
    std::int64_t price_of(const AbilitySpec& spec) const;

private:
    Choice take_up(const AbilitySpec& spec);
    double damage_of(const Choice& choice);

    Fighters fighters_;
    Fighter* me_;
    Random random_{1};
    double attack_;
    std::int64_t mana_;
};

} // namespace qm
