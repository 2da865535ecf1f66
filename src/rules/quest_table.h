#pragma once

#include <string_view>

#include "rules/quests.h"

namespace qm {

// The quests of the game: the story in its order, then the bounties, then the daily ones.
QuestDefs default_quest_defs();

// The map on which one finds what the quest asks for: "route1". Empty for a quest that isn't among these.
std::string_view map_of_quest(std::string_view id);

} // namespace qm
