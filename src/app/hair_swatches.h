// The hair colours as a block of swatches, under a heading and above the name of the chosen one. New characters choose
// from one, and so do the barber's customers.
#pragma once

#include <vector>

#include "characters/hair.h"
#include "engine/canvas.h"
#include "ui/pointer.h"

namespace qm {

// The place of the swatches: as wide as `room`, and at its bottom.
Rect place_of_hair_swatches(const Font& font, const Rect& room);
// Returns the place of each swatch.
std::vector<Rect> draw_hair_swatches(Canvas& canvas, const Font& font, const Rect& block, const HairPalette& palette,
                                     int chosen, const Pointer& pointer);

} // namespace qm
