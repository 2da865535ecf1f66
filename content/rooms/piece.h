// A piece is one thing of several cells: a bed, a forge, a heap of bones. Its painter draws it as a whole; the sheet
// cuts it into cells, the stage puts those on the right layers of a map.
#pragma once

#include "maps/tileset.h"
#include "paint/canvas.h"

namespace rooms {

using maps::CELL;

enum class Way {
    LIES,    // people walk over it, or it hangs on a wall, or it lies on a table
    STANDS,  // its lowest rows block the way, the rows above hide whoever stands behind
    ABOVE    // drawn over people: hanging herbs, and what lies on a table that hides people
};

struct Habits {
    int deep = 1;  // rows of floor that a standing piece takes up
    int frames = 1, ms = 200;
    maps::Light light{0};  // radius 0: it does not shine
};

struct Piece {
    int wide, high;  // cells
    Way way;
    void (*paint)(paint::Canvas& canvas, int frame);
    Habits habits{};
};

// The middle of a light is bright, its rim faint: it helps one to see for about half its radius.
inline constexpr maps::Light FIRELIGHT{11, 220, 255, 176, 96};
inline constexpr maps::Light CANDLELIGHT{6, 180, 255, 214, 140};

}  // namespace rooms
