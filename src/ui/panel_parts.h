// What panels over the game are put together from. These only draw, and say where: the panel lists the places in its
// ClickAreas.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/glass.h"
#include "ui/pointer.h"

namespace qm {

struct FrameOptions {
    int header = 34;
    Rgb title = menu::TEXT;
    bool close_button = true;
    int indent = 12;   // of the title
    bool veil = false; // darkens the glass
};
struct Framed {
    Rect inside; // below the header, within the margins
    Rect close;  // empty without the button
};
// Glass with a title, a line below it, and an "X" at its right end.
Framed draw_titled_frame(Canvas& canvas, const Font& font, const Rect& panel, std::string_view title,
                         const Pointer& pointer, const FrameOptions& options = {});

// A label in a small box, as tabs and the close button are.
Size small_button_size(const Font& font, std::string_view label);
void draw_small_button(Canvas& canvas, const Font& font, const Rect& button, std::string_view label, Rgb colour,
                       bool lit);

// Draws tabs from the upper left of `room`, in as many rows as its width demands. Returns the place of each.
std::vector<Rect> draw_tabs(Canvas& canvas, const Font& font, const Rect& room,
                            std::span<const std::string_view> labels, int chosen, const Pointer& pointer);

// The box behind a row of a list, or another part of a panel.
void draw_row_box(Canvas& canvas, const Rect& box, bool chosen = false);

// Draws nothing when the thumb is empty, as that of a `ListCursor` is when all rows are shown.
void draw_scroll_bar(Canvas& canvas, const Rect& track, const Rect& thumb, Rgb colour = {120, 180, 200});

struct TooltipLine {
    std::string text;
    Rgb colour{230, 230, 200};
};
// Where a box of this size stands beside the pointer without leaving the screen.
Rect beside_pointer(Size box, const Pointer& pointer, Size screen);
struct TooltipColours {
    Rgb ground{20, 20, 20}, edge{80, 80, 80};
};
void draw_tooltip(Canvas& canvas, const Font& font, std::span<const TooltipLine> lines, const Pointer& pointer,
                  const TooltipColours& colours = {});

} // namespace qm
