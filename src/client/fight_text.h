#pragma once

#include "app/typefaces.h"
#include "base/clock.h"
#include "engine/canvas.h"

namespace qm {

class Battle;

// A fight in plain words: the message, how everybody stands, and the menu or the recap.
void draw_fight_as_text(Canvas& canvas, const Typefaces& type, const Battle& battle, Tick now);

} // namespace qm
