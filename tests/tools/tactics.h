#pragma once

#include "base/random.h"
#include "battle/battle.h"

namespace qm {

// What somebody who knows the rules does with his turn: he looks at what each choice would do, and takes the best one.
// Only for whom the menu is open. His `random` is no part of the fight's. Without abilities he attacks or drinks.
Choice best_choice(const Battle& battle, Random& random, bool with_abilities = true);

} // namespace qm
