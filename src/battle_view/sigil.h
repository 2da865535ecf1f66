#pragma once

#include <cstdint>

#include "engine/canvas.h"

namespace qm::battle_view {

// A magic circle as it lies on the ground, at one moment of its turning: rings, runes, two triangles and a star.
class Sigil {
public:
    // The sigil for a body of this size. The seed gives it sparks of its own.
    Sigil(Size body, std::int64_t seed, std::int64_t ms);

    Size size() const { return size_; }
    // Needs a transparent layer of the sigil's size.
    void paint(Canvas& layer) const;

private:
    // Radii are parts of the sigil's own, across and down.
    PointF point(double angle, double across, double down) const;
    Rect oval(double across, double down) const;
    void polygon(Canvas& layer, int corners, double start, double across, double down, Rgba colour, float width) const;

    void paint_rings(Canvas& layer) const;
    void paint_figures(Canvas& layer) const;
    void paint_moons(Canvas& layer) const;
    void paint_sparks(Canvas& layer) const;
    void paint_lightning(Canvas& layer) const;

    Rgba quick(Rgb colour, int alpha, int swell) const { return {colour, int(alpha + swell * quick_)}; }
    Rgba slow(Rgb colour, int alpha, int swell) const { return {colour, int(alpha + swell * slow_)}; }

    Size body_, size_;
    Point middle_, radius_;
    std::int64_t seed_;
    double ms_;
    double quick_, slow_;      // two pulses, from 0 to 1
    double forward_, against_; // two turns, in radians
};

} // namespace qm::battle_view
