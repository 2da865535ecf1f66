// Strokes that many things are made of.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "paint/sketch.h"

namespace rooms {

// What lies in the shade of a thing: the floor's own colours, darker.
inline constexpr paint::Colour SHADE = paint::with_alpha(paint::NIGHT[0], 92);
inline constexpr paint::Colour GLOW = paint::with_alpha(paint::GOLD[3], 44);   // firelight on what lies near it
inline constexpr paint::Colour SEAM = paint::with_alpha(paint::NIGHT[1], 52);  // joints of a quiet floor
inline constexpr paint::Colour SHEEN = paint::with_alpha(paint::SAND[4], 44);  // the edge of a board that catches light

using paint::rows;

// Letters of a sketch: 0-4 are the first ramp from dark to light, a-e the second, A-E the third, v-z the fourth,
// # is ink.
std::function<paint::Colour(char)> inks(const paint::Ramp& first, const paint::Ramp& second = paint::GOLD,
                                        const paint::Ramp& third = paint::STONE,
                                        const paint::Ramp& fourth = paint::ROOF);

// Lays a half-transparent colour over what is there.
void veil(paint::Canvas& canvas, int x, int y, int w, int h, paint::Colour colour);

// A block seen from above and in front: `top` rows of upper side, `front` rows of front, outline included.
void block(paint::Canvas& canvas, int x, int y, int w, int top, int front, const paint::Ramp& ramp);

// Upright boards on the front of something: seams every `step` pixels.
void boards(paint::Canvas& canvas, int x, int y, int w, int h, int step, paint::Colour seam);

// A round thing standing upright: barrel, pot, kettle. Lit from the left.
void drum(paint::Canvas& canvas, int x, int y, int w, int h, const paint::Ramp& ramp);

// A flame that licks to another side in each of three frames; `x` is its middle, `y` its foot.
void flame(paint::Canvas& canvas, int x, int y, int height, int frame);

}  // namespace rooms
