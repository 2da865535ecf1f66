// The table of keys that the menu's view of the controls and the first-run sheet both show.
#pragma once

#include "engine/canvas.h"

namespace qm {

// The table begins at the upper left of `room`. Where it would not fit, the rows close up, and then take the `smaller`
// font.
void draw_controls_help(Canvas& canvas, const Font& font, const Font& smaller, const Rect& room);

} // namespace qm
