// What the views of the menu have in common: their letters, the mark on the chosen row, and the keys of a list.
#pragma once

#include <string_view>

#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/glass.h"
#include "ui/list_cursor.h"

namespace qm {

class Play;

namespace menu {

inline constexpr Rgb PLAIN{255, 255, 255}, HEADING{255, 255, 0}, NOTE{200, 220, 255};

// Rows that can be chosen stand at least so far within the room, or their hand would lie on the panel's edge.
inline constexpr int ROOM_FOR_HAND = 8;

// With a black edge of one pixel, as all text of the menu has it.
void write(Canvas& canvas, const Font& font, std::string_view text, Point at, Rgb colour, Align align = Align::left);
// The same in lines no wider than `width` and `step` apart. Returns the y below them.
int write_wrapped(Canvas& canvas, const Font& font, std::string_view text, Point at, int width, int step, Rgb colour);

// The pill behind what is chosen, and the hand of this font's size whose finger ends at `tip`.
void mark_chosen(Canvas& canvas, Play& play, const Font& font, const Rect& pill, Point tip);
// One line of a plain list in the small font, cut to `width`, and marked when it is the chosen one.
void draw_row(Canvas& canvas, Play& play, std::string_view text, Point at, int width, bool chosen);
int row_pitch(const Play& play);

// -1 for Up and W, 1 for Down and S, also when they are held; else 0.
int step_of(const Event& event);
// Those keys, Page Up and Page Down, Home, End and the wheel move the choice, which stops at both ends. Says whether
// the event was one of them.
bool move_in_list(ListCursor& cursor, int count, const Event& event);

} // namespace menu
} // namespace qm
