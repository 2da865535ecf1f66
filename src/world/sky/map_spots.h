#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/geometry.h"
#include "model/map_document.h"

namespace qm {

// Where a map smokes and where rain leaves puddles on it, in tiles. The puddles follow from the map's name alone, so
// everybody sees the same ones.
struct MapSpots {
    struct Puddle {
        Point tile;
        TileRef picture;
    };

    MapSpots() = default;
    MapSpots(const MapDocument& map, std::string_view name);

    std::vector<Point> chimneys;
    std::vector<Puddle> puddles;
};

std::uint32_t puddle_seed(std::string_view map);
// A number that differs from tile to tile without a pattern that one would see.
constexpr std::uint64_t scatter(Point tile) {
    return std::uint64_t(tile.x) * 73856093 ^ std::uint64_t(tile.y) * 19349663;
}

} // namespace qm
