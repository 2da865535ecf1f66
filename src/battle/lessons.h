#pragma once

#include <string>

#include "characters/player.h"

namespace qm {

// Something that the screen of a fight shows a beginner and doesn't explain, to stand behind "Your turn!": the next
// thing with each of the first monsters that he has beaten. Empty for everybody else.
std::string lesson_for(const Player& player);

} // namespace qm
