// The game draws a picture either below all people or above them all. So whoever stands under the lowest edge of a
// crown would lose his head to it, although he stands before the tree.
#pragma once

#include <functional>

#include "maps/document.h"
#include "paint/canvas.h"

namespace maps {

// How much of a figure is hidden, in percent, by what hangs over his own tile and over the one above it.
int hidden_feet(const paint::Canvas& over_him);
int hidden_head(const paint::Canvas& over_the_tile_above);

using Pictures = std::function<paint::Canvas(const Tile&)>;

// Takes such edges down below people, and closes the tiles that they fill: one is before a tree or behind it, never
// both. Where `overhead` says so one walks beneath something, such as an arch, and that stays as it is.
void lower_crowns(Document& map, const Pictures& pictures, const std::function<bool(int x, int y)>& overhead);

} // namespace maps
