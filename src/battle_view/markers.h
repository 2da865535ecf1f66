// The rings on the ground that show where somebody stands, or could.
#pragma once

#include <string>

namespace qm {
class Fighter;
}

namespace qm::battle_view {

struct Frame;

void draw_markers(const Frame& frame);
// What stands at his ring, and tells him from others of his name: "E2".
std::string marker_label(const Frame& frame, const Fighter& fighter);

} // namespace qm::battle_view
