// Enemies and members, each with his shadow, outline, flash and fade, and with what stands around him.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_fighters(const Frame& frame);
// The arrow is drawn after all fighters, so that nobody covers it.
void draw_target_arrow(const Frame& frame);

} // namespace qm::battle_view
