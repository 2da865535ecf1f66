#pragma once

#include <string>

#include "characters/player.h"

namespace qm {

// "Your turn!", and to a beginner something that the screen shows and doesn't explain: another thing in each of his
// first fights.
std::string call_to_act(const Player& player);

} // namespace qm
