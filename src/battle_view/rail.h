// The party at the right edge: names, boost points, hit points, mana and barriers.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_rail(const Frame& frame);

} // namespace qm::battle_view
