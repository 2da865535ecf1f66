// The monsters and bosses of the map.
#pragma once

#include "world/draw/frame.h"

namespace qm {

class MapMonster;

// The middle of where the monster stands, on the screen.
Point centre_of(const FrameContext& frame, const MapMonster& monster);
// Draws a monster on its shadow, and with a ring around it when it has just jumped out.
void draw_monster(const FrameContext& frame, const MapMonster& monster);

// Draws the bosses who stand on the map now.
void draw_bosses(const FrameContext& frame);

} // namespace qm
