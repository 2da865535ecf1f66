#pragma once

#include <string_view>

#include "engine/geometry.h"

namespace qm {

// stretch: the picture fills the window, each axis with its own factor. whole: it grows by whole steps only, with bars
// around it, and shrinks evenly where the window is smaller.
enum class ScaleMode { stretch, whole };

// "stretch", "fill", "fractional" and "linear" stretch; every other word, also none at all, asks for whole steps.
ScaleMode parse_scale_mode(std::string_view word);

// Where the window shows the logical screen. Both ways of drawing use it, and so does every click: pointers stay in
// window pixels, and what was drawn is mapped to the window to meet them.
class Viewport {
public:
    Viewport(Size window, Size logical, ScaleMode mode);

    const Rect& area() const { return area_; } // in window pixels, from the top left
    double scale_x() const { return scale_x_; }
    double scale_y() const { return scale_y_; }

    Rect to_window(const Rect& logical) const;
    Point to_logical(Point window) const;
    // Whether a pointer in window pixels is on something drawn at a logical place.
    bool hits(const Rect& logical, Point window) const { return to_window(logical).contains(window); }

private:
    Rect area_;
    double scale_x_ = 1, scale_y_ = 1;
};

} // namespace qm
