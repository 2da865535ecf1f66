// The foot of the menu's list: the season, the purse and the hour.
#pragma once

#include "engine/canvas.h"
#include "ui/pointer.h"

namespace qm {

class Play;

// `list` is the panel that the corner stands in.
void draw_season_corner(Canvas& canvas, const Play& play, const Rect& list);
// The weather to come, while the pointer is on the season.
void draw_forecast(Canvas& canvas, const Play& play, const Rect& list, const Pointer& pointer);

} // namespace qm
