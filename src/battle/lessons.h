#pragma once

#include <string>

#include "characters/player.h"

namespace qm {

// "Your turn!", and to a beginner something that the screen shows and doesn't explain: the next thing with each of the
// first monsters that he has beaten.
std::string call_to_act(const Player& player);

} // namespace qm
