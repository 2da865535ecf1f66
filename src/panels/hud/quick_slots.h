// What lies in the slots of the bottom bar. They fill themselves, from the beginning of the bag and of the spells.
#pragma once

#include <cstddef>
#include <vector>

#include "characters/player.h"

namespace qm {

inline constexpr std::size_t QUICK_SLOTS = 3; // of each kind

// Places in his bag, good until it changes.
std::vector<std::size_t> quick_items(const Player& player);
std::vector<AbilityPtr> quick_spells(const Player& player);

} // namespace qm
