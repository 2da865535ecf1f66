// What the screens before the game are put together from. These only draw: where they stand and what a click on them
// means is known by the screen, which lists them in its ClickAreas.
#pragma once

#include <string_view>

#include "engine/canvas.h"

namespace qm {

namespace front {
inline constexpr Rgb TITLE{242, 246, 255}, LABEL{220, 228, 245}, NOTE{190, 205, 235}, HINT{174, 194, 235};
inline constexpr Rgb REFUSAL{255, 220, 220};
} // namespace front

// Dims what lies behind a panel that fills the screen.
void draw_veil(Canvas& canvas);
// Dark glass with a light edge.
void draw_dark_panel(Canvas& canvas, const Rect& panel);
// A part of a dark panel.
void draw_inner_box(Canvas& canvas, const Rect& box);

struct WidgetState {
    bool lit = false; // the pointer or the keyboard is on it
    bool enabled = true;
    bool primary = false; // what most players want
};
void draw_button(Canvas& canvas, const Font& font, const Rect& button, std::string_view label, WidgetState state);
// A small button in the corner of the screen.
void draw_chip(Canvas& canvas, const Font& font, const Rect& chip, std::string_view label, Rgb colour, bool lit);
void draw_checkbox(Canvas& canvas, const Font& font, const Rect& box, std::string_view label, bool checked, bool lit);

} // namespace qm
