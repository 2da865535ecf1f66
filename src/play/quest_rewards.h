// What a quest pays, as its menu and its tracker write it.
#pragma once

#include <string>
#include <vector>

#include "engine/canvas.h"
#include "rules/quests.h"
#include "ui/pointer.h"

namespace qm {

// "EXP: 100", "GIL: 20"; never none.
std::vector<std::string> quest_reward_lines(const Quest& quest);
void draw_reward_tooltip(Canvas& canvas, const Font& font, const Quest& quest, const Pointer& pointer);

} // namespace qm
