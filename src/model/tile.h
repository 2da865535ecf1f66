#pragma once

#include <cstdint>

namespace qm {

// A place on a map, in tiles from its upper left corner.
struct Tile {
    std::int64_t x = 0, y = 0;
    bool operator==(const Tile&) const = default;
};

} // namespace qm
