#pragma once

#include "rules/quests.h"

namespace qm {

// The quests of the game: the story in its order, then the bounties, then the daily ones.
QuestDefs default_quest_defs();

} // namespace qm
