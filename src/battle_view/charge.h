// Whoever charges a spell or a skill stands on a turning sigil, within a ring of sparks, under the turns that are left.
#pragma once

#include <vector>

#include "battle/fighter.h"
#include "engine/geometry.h"

namespace qm::battle_view {

struct Figure;
struct Frame;

enum class Sparks { behind, in_front };

void draw_sigil(const Frame& frame, const Fighter& fighter, const Figure& figure, Point feet);
void draw_sparks(const Frame& frame, const Fighter& fighter, const Figure& figure, Sparks which);
// `above` is the upper edge of all else that belongs to the fighter, and `taken` is where his neighbours' labels are.
void draw_charge_label(const Frame& frame, const Fighter& fighter, const Figure& figure, int above,
                       std::vector<Rect>& taken);

} // namespace qm::battle_view
