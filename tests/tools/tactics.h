#pragma once

#include "base/random.h"
#include "battle/battle.h"

namespace qm {

// What somebody who knows the rules does with his turn: he looks at what each choice would do, and takes the best one.
// Only for whom the menu is open. His `random` is no part of the fight's.
Choice best_choice(const Battle& battle, Random& random);

} // namespace qm
