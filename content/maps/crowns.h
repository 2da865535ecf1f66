// The game draws a picture either below all people or above them all. So whoever stands under the lowest edge of a
// crown would lose his head to it, although he stands before the tree.
#pragma once

#include <functional>
#include <vector>

#include "maps/document.h"
#include "paint/canvas.h"

namespace maps {

// How much of a figure is hidden, in percent, by what hangs over his own tile and over the one above it.
int hidden_feet(const paint::Canvas& over_him);
int hidden_head(const paint::Canvas& over_the_tile_above);

// Who stands there is not seen at all.
bool hides_all(const paint::Canvas& over_him, const paint::Canvas& over_the_tile_above);
// Behind a trunk or a gable one may pass. On more such tiles in one piece one would lose one's way.
inline constexpr std::size_t HIDEOUT = 3;

// Joined tiles, in groups.
std::vector<std::vector<paint::Point>> groups_of(const std::vector<paint::Point>& tiles);

using Pictures = std::function<paint::Canvas(const Tile&)>;

// Takes such edges down below people, and closes the tiles that they fill: one is before a tree or behind it, never
// both. Where `overhead` says so one walks beneath something, such as an arch, and that stays as it is.
void lower_crowns(Document& map, const Pictures& pictures, const std::function<bool(int x, int y)>& overhead);

// Closes the tiles behind large things where nobody would be seen.
void close_hideouts(Document& map, const Pictures& pictures);

} // namespace maps
