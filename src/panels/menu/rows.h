// What the views of the menu have in common: their letters, their plain rows and their buttons.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/canvas.h"
#include "engine/input.h"
#include "play/marks.h"
#include "ui/glass.h"
#include "ui/list_cursor.h"
#include "ui/list_keys.h"

namespace qm {

class Play;

namespace menu {

inline constexpr Rgb PLAIN{255, 255, 255}, HEADING{255, 255, 0}, NOTE{200, 220, 255};

// Rows that can be chosen stand at least so far within the room, or their hand would lie on the panel's edge.
inline constexpr int ROOM_FOR_HAND = 8;

// Writes with a black edge of one pixel, as all text of the menu has it.
void write(Canvas& canvas, const Font& font, std::string_view text, Point at, Rgb colour, Align align = Align::left);
// Writes text in lines no wider than `width` and `step` apart. Returns the y below them.
int write_wrapped(Canvas& canvas, const Font& font, std::string_view text, Point at, int width, int step, Rgb colour);

// One line of a plain list in the small font, cut to `width`, and marked when it is the chosen one.
void draw_row(Canvas& canvas, Play& play, std::string_view text, Point at, int width, bool chosen);
int row_pitch(const Play& play);
// The rows that `cursor` shows, indented and with a scroll bar, from the top of `place` on. Returns the y below them.
int draw_list(Canvas& canvas, Play& play, const ListCursor& cursor, const Rect& place,
              const std::function<std::string(int row)>& text_of);

// Where buttons with these labels stand: beside each other from the upper left of `room` on, in as many lines as its
// width demands.
std::vector<Rect> places_of_buttons(const Play& play, const std::vector<std::string_view>& labels, const Rect& room);
void draw_button(Canvas& canvas, const Play& play, std::string_view label, const Rect& place, bool lit, Rgb colour);

} // namespace menu
} // namespace qm
