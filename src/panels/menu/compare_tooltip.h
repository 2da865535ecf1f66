#pragma once

#include <string_view>

#include "engine/canvas.h"
#include "ui/pointer.h"

namespace qm {

class Play;
struct Item;

// The box beside the pointer that holds a piece of gear against what the player wears in its place. Nothing for what
// can't be worn. `hint` is its last line: what the keys do with the item there; none when it is empty.
void draw_item_compare_tooltip(Canvas& canvas, const Play& play, const Item& item, const Pointer& pointer,
                               std::string_view hint = "ENTER/SPACE to equip");

} // namespace qm
