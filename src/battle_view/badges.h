// Two small shields under the feet of the living: the points of the physical barrier, and those of the magic one.
#pragma once

#include "battle/fighter.h"

namespace qm::battle_view {

struct Figure;
struct Frame;

void draw_badges(const Frame& frame, const Fighter& fighter, const Figure& figure);

} // namespace qm::battle_view
