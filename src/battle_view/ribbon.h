// The upper edge of the screen: the last message, and who acts after whom.
#pragma once

namespace qm::battle_view {

struct Frame;

void draw_message(const Frame& frame);
void draw_ribbon(const Frame& frame);

} // namespace qm::battle_view
