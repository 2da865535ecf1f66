// What a victory brought, and who gets what.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_recap(const Frame& frame);

} // namespace qm::battle_view
