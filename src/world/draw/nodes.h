#pragma once

#include "world/draw/frame.h"

namespace qm {

// The places where professions are practised, each on its shadow, and on top what it has to give.
void draw_nodes(const FrameContext& frame);

// Where the icon of the node on this tile stands on the screen. A plant's grows out of the node's own picture.
Rect place_of_icon(const FrameContext& frame, Point tile, const NodeCell& node, const Image& icon);

} // namespace qm
