#pragma once

#include "world/draw/frame.h"

namespace qm {

// Everybody on the map, the one who stands further back first, each on his shadow. A crown, an arch or a roof hides
// those on whose own tile it hangs, and stands behind whoever is before it: so they are drawn in two stages. Of whoever
// is hidden, the second one draws what looks out.
void draw_those_beneath(const FrameContext& frame);
void draw_those_before(const FrameContext& frame);

// Whether this screen shows a player at all.
bool is_seen(const Scene& scene, const PlayerFigure& figure);
// Whether this screen shows one of the game's own people: whoever stands in a doorway is inside.
bool is_seen(const Scene& scene, const Townsman& townsman);

// The upper left corner of somebody's tile on the screen, with his way to the next one. Names hang from it.
Point tile_corner(const FrameContext& frame, Tile tile, PointF offset);
// What the picture of a player fills on the screen.
Rect square_of(const PlayerFigure& figure, const MapDocument& map, const View& view);

} // namespace qm
