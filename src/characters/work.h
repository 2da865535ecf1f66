// A character at his profession. What changes him does so wholly or not at all, and returns what he is to read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "characters/player.h"
#include "rules/gathering.h"
#include "rules/recipes.h"

namespace qm {

// The skill as in SKILLS, here and below.
std::int64_t profession_level(const Player& player, std::string_view skill);

// Why the player can't work, for want of a tool or a level; empty when he can. A tool may be in his hand or in his bag.
std::string tool_refusal(const Player& player, const Practice& practice);
std::string level_refusal(const Player& player, std::string_view skill, std::int64_t least_level);

struct Gathered {
    std::string news; // "Mining +18 XP (lvl 4 +1)"
    std::string got;  // "Copper Ore x3", all that he has of it by now; empty after a failure
};
// Gives him what his try at a node has earned.
Gathered gather(Player& player, const Yield& yield, bool succeeded);

struct Crafted {
    bool done = false;
    std::string message;
};
Crafted craft(Player& player, std::string_view skill, const Recipe& recipe);

} // namespace qm
