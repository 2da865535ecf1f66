// The rings on the ground that show where somebody stands, or could.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_markers(const Frame& frame);

} // namespace qm::battle_view
