#include "town/borders.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace town {
namespace {

using namespace paint;
using maps::Layer;

constexpr std::size_t KINDS = static_cast<std::size_t>(Ground::NONE);
constexpr bool low(Ground ground) { return ground > Ground::WATER && ground <= Ground::STREET; }

// The tones of a kind where it ends: its lower edge, its upper one, and its shadow when something hangs over it.
struct Tones {
    Colour lip, crest, shadow;
};

Tones tones(Ground ground, Season season) {
    const bool winter = season == Season::WINTER;
    switch (ground) {
        case Ground::PATH:
            return {SAND[2], SAND[4], SAND[1]};
        case Ground::SOIL:
            return {WOOD[1], WOOD[3], WOOD[1]};
        case Ground::STREET:
            return {STONE[2], STONE[4], STONE[1]};
        case Ground::ROCK:
            return {STONE[1], STONE[4], STONE[2]};
        case Ground::FOREST:
            return winter ? Tones{SNOW[0], SNOW[2], STONE[2]} : Tones{PINE[1], PINE[3], PINE[1]};
        case Ground::SNOW:
            return {SNOW[1], SNOW[3], SNOW[0]};
        default:
            return {GRASS[2], GRASS[4], GRASS[1]};
    }
}

// How much of a disc around a pixel of a cell lies on each of the nine cells around it.
constexpr int REACH = 13;
using Shares = std::array<int, 9>;

const std::array<Shares, CELL * CELL>& shares() {
    static const auto all = [] {
        std::array<Shares, CELL * CELL> result{};
        for (int y = 0; y < CELL; ++y)
            for (int x = 0; x < CELL; ++x)
                for (int down = -REACH; down <= REACH; ++down)
                    for (int right = -REACH; right <= REACH; ++right)
                        if (down * down + right * right <= REACH * REACH)
                            ++result[y * CELL + x][(y + down + CELL) / CELL * 3 + (x + right + CELL) / CELL];
        return result;
    }();
    return all;
}

// Small bends that fit together after every cell.
constexpr std::array<int, CELL> BENDS{0, 1, 1, 0, 0, 1, 2, 2, 1, 0, 0, 1, 1, 2, 1, 0};

class Field {
public:
    Field(const maps::Document& map, const std::function<Ground(const maps::Tile&)>& ground)
        : width_(map.width()), height_(map.height()) {
        for (int y = 0; y < height_; ++y)
            for (int x = 0; x < width_; ++x) cells_.push_back(ground(map.tile(Layer::GROUND, x, y)));
    }

    Ground cell(int x, int y) const { return cells_[index(x, y)]; }

    // Waterfalls and the like are no border to anything.
    Ground seen_from(Ground here, int x, int y) const {
        const Ground there = cell(x, y);
        return there == Ground::NONE ? here : there;
    }

    bool is_border(int x, int y) const {
        const Ground here = cell(x, y);
        if (here == Ground::NONE) return false;
        for (int i = 0; i < 9; ++i)
            if (const Ground there = seen_from(here, x + i % 3 - 1, y + i / 3 - 1);
                there != here && !(low(here) && low(there)))
                return true;
        return false;
    }

    // What lies at a pixel of the whole map.
    Ground at(int x, int y) const {
        const int bent_x = x + BENDS[(y + 3) & 15] - 1, bent_y = y + BENDS[x & 15] - 1;
        const int column = bent_x >> 4, row = bent_y >> 4;
        const Ground here = cell(column, row);
        if (here == Ground::NONE) return Ground::NONE;
        const Shares& share = shares()[static_cast<std::size_t>((bent_y & 15) * CELL + (bent_x & 15))];
        std::array<int, KINDS> weights{};
        int all = 0;
        for (int i = 0; i < 9; ++i) {
            weights[static_cast<std::size_t>(seen_from(here, column + i % 3 - 1, row + i / 3 - 1))] += share[i];
            all += share[i];
        }
        int above = 0;
        const auto enough = [&](Ground kind) {
            return (above += weights[static_cast<std::size_t>(kind)]) * 100 >= all * 42;
        };
        for (const Ground kind : {Ground::SNOW, Ground::GRASS, Ground::FOREST, Ground::ROCK})
            if (enough(kind)) return kind;
        bool way = false;
        for (const Ground kind : {Ground::STREET, Ground::SOIL, Ground::PATH}) way = enough(kind);
        if (!way) return Ground::WATER;
        if (low(here)) return here;
        return static_cast<Ground>(std::max_element(weights.begin() + 1, weights.begin() + 4) - weights.begin());
    }

private:
    std::size_t index(int x, int y) const {
        return static_cast<std::size_t>(std::clamp(y, 0, height_ - 1)) * width_ + std::clamp(x, 0, width_ - 1);
    }

    int width_, height_;
    std::vector<Ground> cells_;
};

// Below the land a strip of earth goes down to the water; the water answers with a line of light. On frozen water a
// shelf of ice has grown out from the land.
Colour bank(const Field& field, int x, int y, Colour water, bool frozen) {
    constexpr int HEIGHT = 5;
    const auto land = [&](int dx, int dy) {
        const Ground there = field.at(std::max(0, x + dx), std::max(0, y + dy));
        return there != Ground::WATER && there != Ground::NONE;
    };
    const auto near_land = [&](int reach) {
        for (int step = 1; step <= reach; ++step)
            if (land(-step, 0) || land(step, 0) || land(0, step)) return true;
        return false;
    };
    int depth = 0;
    for (int up = HEIGHT + (frozen ? 4 : 2); up > 0; --up)
        if (land(0, -up)) depth = up;
    if (frozen && (depth > HEIGHT || (depth == 0 && near_land(4))))
        return near_land(2) || depth == HEIGHT + 1 ? SNOW[3] : WATER[4];
    if (depth == 1 || depth == HEIGHT) return WOOD[1];
    if (depth > 0 && depth < HEIGHT) return WOOD[(x + depth / 3 * 3) % 6 < 2 ? 3 : 2];
    if (depth == HEIGHT + 1 || near_land(1)) return WATER[4];
    return depth == HEIGHT + 2 ? WATER[1] : water;
}

bool blank(const Canvas& picture) {
    return std::all_of(picture.pixels().begin(), picture.pixels().end(), [](Colour pixel) { return pixel.a == 0; });
}

bool opaque(const Canvas& picture) {
    return std::all_of(picture.pixels().begin(), picture.pixels().end(), [](Colour pixel) { return pixel.a == 255; });
}

// Water gathers here and there on the open road, and neither under wells and fences nor at its sides.
void lay_hollows(maps::Document& map, const Field& field) {
    const auto road = [&](int x, int y) { return low(field.cell(x, y)) && field.cell(x, y) != Ground::SOIL; };
    for (int y = 0; y < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x) {
            const auto filled = [&](Layer layer) { return !map.cell(layer, x, y).empty(); };
            const bool open = road(x, y) && !map.blocked(x, y) && filled(Layer::GROUND) && !filled(Layer::INTERACTIVE) &&
                              std::none_of(maps::UNDER.begin(), maps::UNDER.end(), filled);
            // One row of two, or the puddles would lie there like the stones of a path.
            const int low_row = Dice("hollow " + std::to_string(x / 4) + ' ' + std::to_string(y / 2)).below(2);
            const int roads_around = road(x - 1, y) + road(x + 1, y) + road(x, y - 1) + road(x, y + 1);
            if (open && low_row == y % 2 && roads_around >= 3)
                map.put(Layer::OBJECT1, x, y, {"tileset.png", tile(Art::HOLLOW)});
        }
}

} // namespace

Ground ground_of(const maps::Tile& tile) {
    if (tile.tileset != "tileset.png" && tile.tileset != "tileset_winter.png") return Ground::NONE;
    const auto is = [&](std::initializer_list<Art> arts) {
        return std::any_of(arts.begin(), arts.end(), [&](Art art) { return town::tile(art) == tile.index; });
    };
    if (is({Art::GRASS, Art::GRASS_BLADES, Art::GRASS_TUFT, Art::GRASS_CLOVER, Art::GRASS_PEBBLES, Art::FLOWERS_RED,
            Art::FLOWERS_GOLD, Art::FLOWERS_BLUE, Art::FLOWERS_WHITE}))
        return tile.tileset == "tileset.png" ? Ground::GRASS : Ground::SNOW;
    if (is({Art::WATER, Art::WATER_CALM})) return Ground::WATER;
    if (is({Art::PATH, Art::PATH_PEBBLES, Art::PATH_RUTS})) return Ground::PATH;
    if (is({Art::COBBLES, Art::COBBLES_WORN, Art::COBBLES_MOSSY, Art::PAVING})) return Ground::STREET;
    if (is({Art::FOREST_FLOOR, Art::FOREST_LEAVES, Art::FOREST_ROOTS})) return Ground::FOREST;
    if (is({Art::BASALT, Art::BASALT_CRACKED, Art::BASALT_EMBERS})) return Ground::ROCK;
    return is({Art::SOIL}) ? Ground::SOIL : Ground::NONE;
}

Canvas Borders::picture(const maps::Tile& tile) const {
    return maps::cell_of(pictures_.find(tile.tileset)->second, tile.index);
}

void Borders::draw(Land& land, const std::function<Ground(const maps::Tile&)>& ground) {
    maps::Document& map = land.map;
    Canvas terrain(map.width() * CELL, map.height() * CELL);
    paint_cliffs(terrain, land.terrain, Look(season_));
    paint_thickets(terrain, land.terrain, Look(season_));
    const Field field(map, ground);
    const auto hidden = [&](int x, int y) {
        for (const Layer layer : {Layer::OBJECT1, Layer::OBJECT5})
            if (const maps::Tile tile = map.tile(layer, x, y);
                !tile.tileset.empty() && tile.frames == 1 && opaque(picture(tile)))
                return true;
        return false;
    };
    // The tile of a kind of ground: the cell's own, or that of the nearest cell with that kind.
    const auto example = [&](Ground kind, int x, int y) -> maps::Tile {
        for (const int reach : {0, 1})
            for (int row = y - reach; row <= y + reach; ++row)
                for (int column = x - reach; column <= x + reach; ++column)
                    if (row >= 0 && column >= 0 && row < map.height() && column < map.width() &&
                        field.cell(column, row) == kind)
                        return map.tile(Layer::GROUND, column, row);
        const bool snow = kind == Ground::SNOW;
        return {snow ? "tileset_winter.png" : "tileset.png", tile(Art::GRASS)};
    };

    std::vector<std::pair<Point, Canvas>> drawn; // laid down at the end: neighbours still look at the old cells
    for (int y = 0; y < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x) {
            if (hidden(x, y)) {
                drawn.push_back({{x, y}, Canvas(0, 0)});
                continue;
            }
            const Canvas on_top = terrain.part(x * CELL, y * CELL, CELL, CELL);
            if (!field.is_border(x, y)) {
                if (field.cell(x, y) == Ground::NONE || blank(on_top)) continue;
                drawn.push_back({{x, y}, picture(map.tile(Layer::GROUND, x, y))});
                drawn.back().second.draw(on_top, 0, 0);
                continue;
            }
            Canvas cell(CELL, CELL);
            std::array<std::optional<Canvas>, KINDS> examples;
            bool frozen = false;
            for (int row = 0; row < CELL; ++row)
                for (int column = 0; column < CELL; ++column) {
                    const int at_x = x * CELL + column, at_y = y * CELL + row;
                    const Ground here = field.at(at_x, at_y);
                    const Ground kind = here == Ground::NONE ? field.cell(x, y) : here;
                    std::optional<Canvas>& look = examples[static_cast<std::size_t>(kind)];
                    if (!look) {
                        const maps::Tile tile = example(kind, x, y);
                        look = picture(tile);
                        if (kind == Ground::WATER) frozen = tile.tileset != "tileset.png";
                    }
                    const auto above = [&](int dx, int dy) {
                        const Ground other = field.at(std::max(0, at_x + dx), std::max(0, at_y + dy));
                        return other != Ground::NONE && other > kind && !low(other);
                    };
                    const auto below = [&](int dx, int dy) {
                        const Ground other = field.at(std::max(0, at_x + dx), std::max(0, at_y + dy));
                        return other < kind && !(low(kind) && low(other));
                    };
                    Colour colour = look->get(column, row);
                    if (kind == Ground::WATER)
                        colour = bank(field, at_x, at_y, colour, frozen);
                    else if (below(0, 1))
                        colour = tones(kind, season_).lip;
                    else if (below(0, -1) || below(-1, 0))
                        colour = tones(kind, season_).crest;
                    else if (above(0, -1) || above(-1, 0))
                        colour = tones(kind, season_).shadow;
                    cell.set(column, row, colour);
                }
            cell.draw(on_top, 0, 0);
            drawn.push_back({{x, y}, cell});
        }
    for (const auto& [at, cell] : drawn)
        if (cell.width())
            map.put(Layer::GROUND, at.x, at.y, sheet_.cell(cell));
        else
            map.clear(Layer::GROUND, at.x, at.y);
    if (season_ == Season::SUMMER) lay_hollows(map, field);
}

} // namespace town
