// The innermost loops of the software canvas: what is done to rows of pixels.
#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/canvas.h"

namespace qm::rows {

// Puts a block of pixels onto others. The steps lead from one row to the next.
using Join = void (*)(Pixel* below, std::ptrdiff_t below_step, const Pixel* above, std::ptrdiff_t above_step, int width,
                      int height);
Join joiner(Blend blend);

void fill_over(Pixel* below, Pixel colour, int count);
// Puts the colour over pixels, each with a strength of its own from 0 to 255.
void cover(Pixel* below, Pixel colour, const std::uint8_t* strength, int count);

// Black, as opaque as each byte of `darkness` times `strength`.
void darken(Pixel* below, const std::uint8_t* darkness, std::uint8_t strength, int count);
// Takes light from darkness, down to none: each byte of `light` times `strength`.
void lighten(std::uint8_t* darkness, const std::uint8_t* light, std::uint8_t strength, int count);
// An opaque colour, as strong as each byte of `light` times `strength`. It rounds to the nearest, since the errors of
// twenty lights on one another would show.
void shine(Pixel* below, Pixel colour, const std::uint8_t* light, std::uint8_t strength, int count);

// Every channel times that of the colour.
void modulate(Pixel* out, const Pixel* in, Pixel colour, int count);
// The colour as strong as each pixel of `in` is opaque.
void shape(Pixel* out, const Pixel* in, Pixel colour, int count);

// A way across a picture, in 65,536 parts of a pixel.
struct Way {
    int x, y, step_x, step_y;
};
// What lies along a way that never leaves the picture: the pixel itself, or a mixture of the four around each place.
void follow(Pixel* out, const Pixel* picture, int row_step, Way way, int count);
void follow_smoothly(Pixel* out, const Pixel* picture, int row_step, Way way, int count);

} // namespace qm::rows
