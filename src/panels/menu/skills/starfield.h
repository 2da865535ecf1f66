#pragma once

#include <string_view>

#include "engine/canvas.h"

namespace qm {

// The night behind a class's skill tree, in that class's colours. The same arguments give the same picture; the more
// `nodes` the tree has, the more far stars there are.
void draw_starfield(Canvas& canvas, const Rect& place, std::string_view jobclass, int nodes);

} // namespace qm
