#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "base/random.h"
#include "battle/fighters.h"
#include "characters/monster.h"

namespace qm {

// What a choice is worth in this fight.
struct Worth {
    double damage = 0;  // hit points that the enemies lose
    double suffers = 0; // that they will lose in their next turns by what they suffer from
    double healing = 0; // that the members gain
    double spared = 0;  // that the members keep, because enemies lose turns or strength
    double ended = 0;   // that each round took, from enemies who have fallen
    double freed = 0;   // turns that the members win back
};
Worth worth_of(const Fighters& fighters, const Fighter& actor, const Choice& choice, Random& random);

// What one turn of this enemy costs the target: on the average, at worst, and when he is lucky besides.
struct Threat {
    double usual = 0, worst = 0, critical = 0;
};
Threat threat_of(const Fighter& enemy, const Actor& target);

// The statuses that this monster can put on somebody.
std::set<std::string> curses_of(const Monster& monster);

// What a fight between a player alone and so many of these monsters would be like, if he came rested.
struct Outlook {
    double turns = 0;   // that he needs
    double blow = 0;    // what each turn of one enemy takes
    double suffers = 0; // as a share of his hit points
    double elixirs = 0; // that he drinks on the way: only a boss is worth them
};
Outlook outlook(const Player& player, const Monster& monster, int number = 1);

} // namespace qm
