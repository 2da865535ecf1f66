/*
 * Walks over each tile of a map once and notes where smoke rises and where puddles can lie. Which
 * of the possible tiles get a puddle is worked out from the tile's place and a seed made of the
 * map's name, with no random numbers, so the choice comes out the same on each visit.
 */
#include "world/sky/map_spots.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr int SMOKING_TILES[] = {316, 109, 581, 582, 583, 584, 633, 634};
constexpr int PUDDLE_BASE_INDEX = 179;
constexpr std::array PUDDLE_VARIANTS{202, 203, 204, 205, 206, 207};
constexpr std::uint32_t PUDDLES_IN_A_THOUSAND = 280;

bool smokes(const MapDocument& map, const TileRef& tile) {
    return tile && std::ranges::count(SMOKING_TILES, tile.index) > 0 &&
           equal_ignoring_case(map.tileset_of(tile), "tileset.png");
}

bool has_chimney(const MapDocument& map, int x, int y) {
    for (std::size_t layer = 0; layer < PICTURE_LAYERS; ++layer) {
        if (smokes(map, map.tile(static_cast<PictureLayer>(layer), x, y))) return true;
    }
    const InteractiveCell* cell = map.interactive().at(x, y);
    return cell && smokes(map, cell->own);
}

// The tile that can hold a puddle there; an empty one when there is none.
TileRef puddle_base(const MapDocument& map, int x, int y) {
    for (int layer = 0; layer <= static_cast<int>(PictureLayer::object4); ++layer) {
        const TileRef tile = map.tile(static_cast<PictureLayer>(layer), x, y);
        if (!tile || tile.index != PUDDLE_BASE_INDEX) continue;
        const std::string_view path = map.tileset_of(tile);
        // Without a slash `find_last_of` gives npos, and npos + 1 is 0, so the whole path is kept.
        const std::string file = lower(path.substr(path.find_last_of("/\\") + 1));
        if (file == "tileset.png" || file == "tileset") return tile;
    }
    return {};
}

void log_found(std::string_view tag, std::size_t count, std::string_view what, std::string_view map) {
    log_line("{} {} {} on map '{}'", tag, count > 0 ? fmt::format("found {}", count) : "no", what, map);
}

} // namespace

std::uint32_t puddle_seed(std::string_view map) {
    const std::string name = lower(trim(map));
    // Case and outer blanks of the name make no difference, but a change to the base index or the
    // variants gives new seeds, and so other puddles.
    const std::string text =
        fmt::format("{}|{}|{}", name.empty() ? "unknown" : name, PUDDLE_BASE_INDEX, fmt::join(PUDDLE_VARIANTS, ","));
    // Zero is ruled out because the product in the constructor would then be zero and the lot
    // would rest on the tile alone.
    return std::max<std::uint32_t>(1,
                                   std::uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(text.data()), text.size())));
}

MapSpots::MapSpots(const MapDocument& map, std::string_view name) {
    const std::uint32_t seed = puddle_seed(name);
    std::size_t bases = 0;
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x) {
            if (has_chimney(map, x, y)) chimneys.push_back({x, y});
            const TileRef base = puddle_base(map, x, y);
            if (!base) continue;
            ++bases;
            const std::uint32_t lot = std::uint32_t(scatter({x, y})) ^ seed * 83492791u;
            // A lot of 5000 leaves 0, which is below 280, so the tile gets a puddle; 5000 >> 8 is
            // 19, and 19 % 6 picks variant 1, which is 203.
            if (lot % 1000 >= PUDDLES_IN_A_THOUSAND) continue;
            puddles.push_back({{x, y}, {PUDDLE_VARIANTS[(lot >> 8) % PUDDLE_VARIANTS.size()], base.tileset}});
        }
    }
    log_found("[SMOKE]", chimneys.size(), "emitters", name);
    // Counts the tiles that could hold a puddle, not the puddles.
    log_found("[PUDDLE]", bases, "base tiles", name);
}

} // namespace qm
