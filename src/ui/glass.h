// The common look of everything that opens over the game: dark blue glass with a light edge.
#pragma once

#include "engine/canvas.h"

namespace qm {

// What menu texts and accents are coloured with.
namespace menu {
inline constexpr Rgb TEXT{235, 240, 250};  // main text, chosen rows
inline constexpr Rgb MUTED{175, 190, 210}; // titles, other rows
inline constexpr Rgb DIM{135, 150, 175};   // hints, separators, notes in empty lists
inline constexpr Rgb ACCENT{90, 160, 255}; // highlights
inline constexpr Rgb WARN{255, 150, 110};  // warnings and refusals
} // namespace menu

struct GlassOptions {
    int header = 0; // height of the part that carries the title; it shines a little
    bool shadow = true;
    bool line = false; // a white one below the header
};

// The glass is put together once for each size and kept by the canvas, so that a panel costs one picture a frame.
void draw_glass_panel(Canvas& canvas, const Rect& panel, const GlassOptions& options = {});
// A translucent tint over the inside of a panel.
void draw_panel_veil(Canvas& canvas, const Rect& panel, int inset = 4, float radius = 12,
                     Rgba colour = {8, 12, 22, 70});

struct PillOptions {
    Rgb accent = menu::ACCENT;
    int fill = 45, border = 110; // opacity
    float radius = 7;
};

// What lies behind the chosen row, and around small buttons.
void draw_pill(Canvas& canvas, const Rect& pill, const PillOptions& options = {});

} // namespace qm
