// What stands over a head: the signs of all statuses, chips with the turns of two, and the turns of a charge. They
// follow the counters and keep nothing, so they are alike on every screen.
#pragma once

#include <string_view>
#include <vector>

#include "model/actor.h"

namespace qm::battle_view {

struct Frame;

// The effects that stand for an actor's statuses, from left to right.
std::vector<std::string_view> signs_of(const Actor& actor);

void draw_signs(const Frame& frame);

} // namespace qm::battle_view
