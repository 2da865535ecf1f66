#include "server/store/footpaths.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace qm {
namespace {

constexpr std::array<Tile, 4> UP_FIRST{{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}},
    DOWN_FIRST{{{0, 1}, {0, -1}, {1, 0}, {-1, 0}}};

Tile plus(Tile a, Tile b) { return {a.x + b.x, a.y + b.y}; }

} // namespace

std::int64_t facing(std::int64_t dx, std::int64_t dy) {
    if (dx != 0) return dx > 0 ? 2 : 3;
    return dy > 0 ? 0 : 1;
}

Tile nearest_free(Tile from, int most_steps, const CanStand& free) {
    if (free(from)) return from;
    const std::int64_t side = 2 * most_steps + 1;
    std::vector<bool> seen(static_cast<std::size_t>(side * side));
    const auto steps_to = [from](Tile tile) { return std::abs(tile.x - from.x) + std::abs(tile.y - from.y); };
    std::vector<Tile> reached{from};
    for (std::size_t i = 0; i < reached.size(); ++i) {
        for (const Tile step : UP_FIRST) {
            const Tile tile = plus(reached[i], step);
            if (steps_to(tile) > most_steps) continue;
            const std::int64_t place = (tile.y - from.y + most_steps) * side + tile.x - from.x + most_steps;
            if (seen[static_cast<std::size_t>(place)]) continue;
            seen[static_cast<std::size_t>(place)] = true;
            if (free(tile)) return tile;
            reached.push_back(tile);
        }
    }
    return from;
}

// Searched from the far end, so that the tile from which the search comes to him is his next one.
std::optional<Tile> next_on_the_way(const MapGround& ground, Tile from, Tile to, const CanStand& free) {
    if (from == to || !ground.contains(from) || !ground.contains(to) || !free(to)) return std::nullopt;
    std::vector<bool> seen(static_cast<std::size_t>(ground.width() * ground.height()));
    std::vector<Tile> reached{to};
    for (std::size_t i = 0; i < reached.size(); ++i) {
        for (const Tile step : DOWN_FIRST) {
            const Tile tile = plus(reached[i], step);
            if (tile == from) return reached[i];
            if (!ground.contains(tile)) continue;
            const auto place = static_cast<std::size_t>(tile.y * ground.width() + tile.x);
            if (seen[place] || !free(tile)) continue;
            seen[place] = true;
            reached.push_back(tile);
        }
    }
    return std::nullopt;
}

Tile nearest_with_a_way_out(const MapGround& ground, Tile tile) {
    constexpr int FARTHEST = 40;
    const Tile from = ground.nearest_inside(tile);
    if (std::ranges::any_of(UP_FIRST, [&](Tile step) { return ground.has_way_out(plus(from, step)); })) return from;
    return nearest_free(from, FARTHEST, [&](Tile free) { return ground.has_way_out(free) && !ground.pad(free); });
}

} // namespace qm
