// The last stones of a street.
#include "town/brush.h"

namespace town {
namespace {

using namespace paint;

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
    for (unsigned sides = 0; sides < 16; ++sides)
        sheet.put(Art::COBBLE_EDGE, static_cast<int>(sides), street_end(look, sides));
}

}  // namespace town
