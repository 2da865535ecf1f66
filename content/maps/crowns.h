// The game draws what hangs over a tile above those who stand on it, and behind everybody else. So a crown may reach
// down as far as it likes: whoever stands before the tree is seen whole.
#pragma once

#include <functional>
#include <vector>

#include "maps/document.h"
#include "paint/canvas.h"

namespace maps {

// How much of a figure is hidden, in percent, by what hangs over his own tile and over the one above it.
int hidden_feet(const paint::Canvas& over_him);
int hidden_head(const paint::Canvas& over_the_tile_above);

// Whether nothing is seen of somebody who stands under both pictures.
bool hides_all(const paint::Canvas& over_him, const paint::Canvas& over_the_tile_above);

// Joined tiles, in groups.
std::vector<std::vector<paint::Point>> groups_of(const std::vector<paint::Point>& tiles);

using Pictures = std::function<paint::Canvas(const Tile&)>;

// Where the last leaves of a crown hardly reach into a tile, nobody stands behind the tree: there they are laid below
// people.
void lower_last_leaves(Document& map, const Pictures& pictures);

// Closes the tiles where nobody would be seen.
void close_hideouts(Document& map, const Pictures& pictures);

} // namespace maps
