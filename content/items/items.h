// The small pictures that stand beside the names of things in bags and shops: data/tiles/menu/<name>_icon.png.
//
//   catalogue.cpp    a row for each item: its shape, its colours, its sign
//   shapes_*.cpp     the shapes, drawn letter by letter
//   words.cpp        what an item without a row looks like, told from its name
//   shape.cpp        how a shape, colours and a sign become a picture
//
// A new item needs no row: write() finds a picture for every name. A row gives it one of its own.
#pragma once

#include "output/place.h"
#include <string_view>

#include "paint/canvas.h"

namespace items {

void write_all(const output::Place& data);  // every item of the catalogue

paint::Canvas draw(std::string_view item);
void write(const output::Place& data, std::string_view item);

}  // namespace items
