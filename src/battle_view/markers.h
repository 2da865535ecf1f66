// The rings on the ground that show where somebody stands, or could.
#pragma once

#include <string>

namespace qm {
class Fighter;
}

namespace qm::battle_view {

struct Frame;

void draw_markers(const Frame& frame);
// What tells somebody from others of his name: "E2". Nothing when there are none.
std::string marker_label(const Frame& frame, const Fighter& fighter);
// These stand before the bodies, or one couldn't read them.
void draw_marker_labels(const Frame& frame);

} // namespace qm::battle_view
