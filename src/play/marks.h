// How a list shows which of its rows is chosen.
#pragma once

#include "engine/canvas.h"

namespace qm {

class Play;

namespace menu {

// The hand of this font's size, whose finger ends at `tip`.
void draw_hand(Canvas& canvas, Play& play, const Font& font, Point tip);
// The pill behind what is chosen, and the hand that points at it.
void mark_chosen(Canvas& canvas, Play& play, const Font& font, const Rect& pill, Point tip);

} // namespace menu
} // namespace qm
