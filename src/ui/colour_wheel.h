// Choosing a colour: hue and saturation on a wheel, brightness on a bar.
#pragma once

#include <optional>

#include "engine/canvas.h"

namespace qm {

// A colour by three numbers from 0 to 1. The hue is a share of a turn that begins at red.
struct Hsv {
    double hue = 0, saturation = 0, value = 1;
};

// Fractions are cut off, so a colour may come back from a round trip one step darker.
Rgb to_rgb(Hsv colour);
Hsv to_hsv(Rgb colour);

// White in the middle and red to the right; the hue grows counter-clockwise.
struct ColourWheel {
    Point centre;
    int radius = 0;

    // The colour at this place, as bright as `value`. Nothing beyond the rim.
    std::optional<Hsv> pick(Point at, double value) const;
    Point place_of(Hsv colour) const;
    // The wheel is one picture, which the canvas keeps.
    void draw(Canvas& canvas) const;
};

// From black at the left to the colour at its brightest.
void draw_brightness_bar(Canvas& canvas, const Rect& bar, Hsv colour);
// A white ring within a black one, to be seen on any colour.
void draw_colour_marker(Canvas& canvas, Point at, int radius);

} // namespace qm
