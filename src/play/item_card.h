// The box that tells what an item is, and what wearing it would change.
#pragma once

#include <string_view>

#include "ui/panel_parts.h"

namespace qm {

class Play;
struct Item;

// The box beside the pointer, which only gear has. The `hint` is its last line, and may be empty.
void draw_item_compare_tooltip(Canvas& canvas, const Play& play, const Item& item, const Pointer& pointer,
                               std::string_view hint = "ENTER/SPACE to equip");

// The box for a customer, which every item has, with the price as its last line. It stands at `corner`, or as near to
// it as the screen allows.
void draw_ware_card(Canvas& canvas, const Play& play, const Item& item, TooltipLine price, Point corner);

} // namespace qm
