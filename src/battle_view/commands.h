// The menu of whoever chooses at this screen, and the hint that takes its place while he aims.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_commands(const Frame& frame);

} // namespace qm::battle_view
