// What a quest pays and who pays it, as the player reads it.
#pragma once

#include <string>
#include <vector>

#include "engine/canvas.h"
#include "rules/quests.h"
#include "ui/pointer.h"

namespace qm {

class Townspeople;

// "EXP: 100", "GOLD: 20"; never none.
std::vector<std::string> quest_reward_lines(const Quest& quest);
// " Reke waits for you.": whoever gives quests takes back all of them, also those of the boards. Empty without anybody.
std::string who_waits_for_quests(const Townspeople& people);
void draw_reward_tooltip(Canvas& canvas, const Font& font, const Quest& quest, const Pointer& pointer);

} // namespace qm
