#pragma once

#include <vector>

#include "engine/canvas.h"

namespace qm {

// A light that is strongest in its middle and fades to nothing at its rim.
struct RoundLight {
    Point centre;
    int radius;
    Rgba colour; // its opacity is that of the middle

    Rect area() const { return {centre.x - radius, centre.y - radius, 2 * radius, 2 * radius}; }
};

// Draws round lights without a picture for any of them. All of one radius share a table of the fall-off, whatever their
// colour and strength; the tables that were used last are kept.
class RoundLights {
public:
    static constexpr int LARGEST_RADIUS = 1024;

    explicit RoundLights(std::size_t bytes_kept) : tables_(bytes_kept) {}

    // Takes a light out of the darkness, where lights add up. Its colour doesn't count.
    void cut(Plane& darkness, const RoundLight& light);
    void lay_over(Pixels& pixels, const RoundLight& light);

    std::size_t bytes() const { return tables_.weight(); }

private:
    // The lower half, from the middle down; the upper one is its mirror.
    struct Table {
        Plane strengths;
        std::vector<int> reaches; // for each row, how far from the middle there is any light
    };

    static Table make_table(int radius);
    template <class Row>
    void each_row(Size size, const RoundLight& light, Row row);

    LruCache<int, Table> tables_;
};

} // namespace qm
