// The class that a character takes at level 10, or changes there when he already has one.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "characters/player.h"
#include "characters/surroundings.h"
#include "model/job_class.h"

namespace qm {

// The classes in the order in which they are offered.
inline constexpr auto OFFERED_CLASSES =
    std::to_array<std::string_view>({"Warrior", "Mage", "Cleric", "Thief", "Archer", "Beast Master"});

// Asks whoever has reached that level, whatever has raised him, and has the choice still ahead; and whoever should have
// a class by now and has none. The answer arrives later, through `adopt_class`.
void maybe_select_class_at_level_10(Player& player, bool choice_is_ahead);

// Gives the character the class that was chosen. The first one brings a bonus. Another one than before takes back all
// skill ranks and rolls the stats anew; the same one changes nothing.
ActionResult adopt_class(Player& player, std::string_view jobclass, const Surroundings& around);

// How a level-up ends for who has no class yet.
ActionResult class_pending_result(const Player& player);

} // namespace qm
