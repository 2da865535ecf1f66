// Paints the edges of edges.h: fringes of turf, and the last stones of a street.
#include "town/edges.h"

#include "town/brush.h"

namespace town {
namespace {

using namespace paint;

// How far the turf reaches into the cell at each pixel of a side. First and last fit together.
constexpr std::array<int, CELL> REACH{2, 3, 3, 2, 2, 3, 4, 4, 3, 2, 2, 3, 3, 4, 3, 2};
constexpr int BEND = 10;  // the radius that rounds off corners

int reach(int along) { return REACH[(along % CELL + CELL) % CELL]; }

// Is this pixel, in or just outside the cell, covered by the turf?
bool covered(Neighbours around, int x, int y) {
    const int last = CELL - 1;
    const int north = reach(x), south = reach(x + 5), west = reach(y), east = reach(y + 9);
    const bool up = around.sides & NORTH, right = around.sides & EAST, down = around.sides & SOUTH,
               left = around.sides & WEST;
    if ((up && y < north) || (down && last - y < south) || (left && x < west) || (right && last - x < east))
        return true;

    // Two sides that meet are joined by an arc; a lone corner is a quarter of a small disc.
    const auto beyond = [](int from_side, int from_top) {
        const int a = BEND - from_side, b = BEND - from_top;
        return a > 0 && b > 0 && a * a + b * b > BEND * BEND;
    };
    const auto within = [](int from_side, int from_top) {
        constexpr int RADIUS = 4;
        return from_side * from_side + from_top * from_top < RADIUS * RADIUS;
    };
    if (up && left && beyond(x - west, y - north)) return true;
    if (up && right && beyond(last - x - east, y - north)) return true;
    if (down && left && beyond(x - west, last - y - south)) return true;
    if (down && right && beyond(last - x - east, last - y - south)) return true;
    if ((around.corners & NORTH_WEST) && within(x, y)) return true;
    if ((around.corners & NORTH_EAST) && within(last - x, y)) return true;
    if ((around.corners & SOUTH_WEST) && within(x, last - y)) return true;
    return (around.corners & SOUTH_EAST) && within(last - x, last - y);
}

Canvas fringe(const Look& look, Neighbours around) {
    Canvas cell(CELL, CELL);
    const auto turf = [&](int x, int y) { return covered(around, x, y); };
    for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL; ++x) {
            if (turf(x, y)) {
                const bool lip = !turf(x, y + 1), crest = !turf(x, y - 1) || !turf(x - 1, y);
                cell.set(x, y, look.turf[lip ? 2 : crest ? 4 : 3]);
            } else if (turf(x, y - 1) || (turf(x - 1, y) && !look.winter)) {
                cell.set(x, y, look.earth[look.winter ? 2 : 1]);
            }
        }
    return cell;
}

// Single stones that reach out over the path.
Canvas street_end(const Look& look, unsigned sides) {
    Canvas cell(CELL, CELL);
    const auto stone = [&](int x, int y, int w, int h) {
        cell.rect(x, y, w, h, look.cobbles[3]);
        cell.rect(x, y + h, w, 1, look.cobbles[2]);
        cell.rect(x, y, w - 1, 1, look.winter ? SNOW[3] : look.cobbles[4]);
    };
    for (int i = 0; i < 3; ++i) {
        const int along = 1 + i * 5, reach = 2 + i % 2 * 2;
        if (sides & NORTH) stone(along, 0, 4, reach);
        if (sides & SOUTH) stone(along, CELL - reach, 4, reach);
        if (sides & WEST) stone(0, along, reach + 1, 3);
        if (sides & EAST) stone(CELL - reach - 1, along, reach + 1, 3);
    }
    return cell;
}

}  // namespace

void paint_edges(Sheet& sheet, const Look& look) {
    for (int number = 0; number < EDGE_COUNT; ++number) {
        sheet.put(Art::GRASS_FRINGE, number, fringe(look, EDGES[number]));
    }
    for (unsigned sides = 0; sides < 16; ++sides)
        sheet.put(Art::COBBLE_EDGE, static_cast<int>(sides), street_end(look, sides));
}

}  // namespace town
