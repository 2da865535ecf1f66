#pragma once

#include "base/random.h"
#include "battle/fighters.h"

namespace qm {

inline constexpr std::string_view HOWL = "Howl";

// What a monster does with a turn that no status decides for him. `heard_howl` says that somebody howled a moment ago.
Choice choose_for_monster(const Fighters& fighters, const Fighter& monster, bool heard_howl, Random& random);

} // namespace qm
