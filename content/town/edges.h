// Turf hangs over the edge of a hedge, and stands back from rock. Which picture a cell needs follows from its
// neighbours: four sides, and the corners between open sides.
#pragma once

#include <array>

namespace town {

inline constexpr unsigned NORTH = 1, EAST = 2, SOUTH = 4, WEST = 8;
inline constexpr unsigned NORTH_EAST = 1, SOUTH_EAST = 2, SOUTH_WEST = 4, NORTH_WEST = 8;

struct Neighbours {
    unsigned sides = 0, corners = 0;  // where the higher ground lies
    friend constexpr bool operator==(Neighbours, Neighbours) = default;
};

// A corner beside a covered side is hidden by that side.
constexpr Neighbours visible(Neighbours around) {
    unsigned corners = 0;
    const auto keep = [&](unsigned corner, unsigned sides) {
        if (!(around.sides & sides)) corners |= around.corners & corner;
    };
    keep(NORTH_EAST, NORTH | EAST);
    keep(SOUTH_EAST, SOUTH | EAST);
    keep(SOUTH_WEST, SOUTH | WEST);
    keep(NORTH_WEST, NORTH | WEST);
    return {around.sides, corners};
}

inline constexpr int EDGE_COUNT = 46;

// All pictures that an edge needs, in the order of the sheet.
inline constexpr std::array<Neighbours, EDGE_COUNT> EDGES = [] {
    std::array<Neighbours, EDGE_COUNT> all{};
    int next = 0;
    for (unsigned sides = 0; sides < 16; ++sides)
        for (unsigned corners = 0; corners < 16; ++corners)
            if (const Neighbours around{sides, corners}; (sides || corners) && visible(around) == around)
                all[next++] = around;
    return all;
}();

// The number of the picture, -1 for a cell among its own kind.
constexpr int edge_number(Neighbours around) {
    around = visible(around);
    for (int i = 0; i < EDGE_COUNT; ++i)
        if (EDGES[i] == around) return i;
    return -1;
}

}  // namespace town
