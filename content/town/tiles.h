// What the outdoor tilesets hold, by name. tileset.png and tileset_winter.png share this numbering, so a map is
// planned once and written for both seasons. Cells are 16 x 16 pixels, numbered row by row.
//
// A new piece is named in `Art` and, when it is larger than one cell, measured in `SIZES`; its place on the sheet is
// found while compiling. Then one of the paint_... functions of brush.h puts its picture there.
#pragma once

#include <array>
#include <cstddef>

namespace town {

enum class Art {
    // Ground: opaque cells. Water is a run of frames. In rain the game lays PUDDLES where the empty HOLLOW lies.
    GRASS, GRASS_BLADES, GRASS_TUFT, GRASS_CLOVER, GRASS_PEBBLES,
    FLOWERS_RED, FLOWERS_GOLD, FLOWERS_BLUE, FLOWERS_WHITE,
    PATH, PATH_PEBBLES, PATH_RUTS, COBBLES, COBBLES_WORN, COBBLES_MOSSY, PAVING, HOLLOW, PUDDLES,
    FOREST_FLOOR, FOREST_LEAVES, FOREST_ROOTS, SOIL, BASALT, BASALT_CRACKED, BASALT_EMBERS,
    WATER_CALM, WATER,

    // One cell for every set of sides: north 1, east 2, south 4, west 8.
    COBBLE_EDGE, FENCE, LOW_WALL,

    // Trees: the bottom row holds the trunk, the rows above it the crown.
    OAK, LINDEN, BLOSSOM, BIRCH, PINE, TALL_PINE, DEAD_TREE,
    BUSH, BERRY_BUSH, FERN, HERBS, TALL_GRASS, TALL_GRASS_THICK, REEDS, LILIES, MUSHROOMS, STUMP, LOG,
    CABBAGES, WHEAT, ROCK, ROCKS, ORE_ROCK, BOULDER, BASALT_ROCK,

    // What lies in a rock face; the faces themselves are terrain.
    CAVE_MOUTH, WATERFALL,

    // Roofs: left end, middle, right end; ridge, tiles, eaves. Gables and dormers lie on them in the same colours.
    ROOF_RED, ROOF_BLUE, ROOF_GREEN, ROOF_THATCH,
    GABLE_RED, GABLE_BLUE, GABLE_GREEN, GABLE_THATCH,
    DORMER_RED, DORMER_BLUE, DORMER_GREEN, DORMER_THATCH,
    CHIMNEY, CHIMNEY_BRICK, SNOWY_CHIMNEY, SNOWY_CHIMNEY_BRICK, BELL_TOWER,

    // Walls in columns of two cells: timbered ones, upper storeys, stone ones.
    WALL_LEFT, WALL_RIGHT, WALL_PLAIN, WALL_BRACE, WALL_BRACE_BACK, WALL_WINDOW, WALL_DOOR,
    LOFT_LEFT, LOFT_RIGHT, LOFT_PLAIN, LOFT_BRACE, LOFT_BRACE_BACK, LOFT_WINDOW,
    STONE_LEFT, STONE_RIGHT, STONE_PLAIN, STONE_WINDOW, STONE_DOOR,
    DOOR_RED, DOOR_BLUE, DOOR_GREEN, DOOR_SHUT, CURTAIN, IVY,
    SIGN_INN, SIGN_POTION, SIGN_WEAPONS, SIGN_ARMOR, SIGN_SMITH, SIGN_CRAFT,

    // Things that people have put down. Candles and star shine on the village tree, in winter only.
    LAMP, CANDLES, STAR, WELL, NOTICE_BOARD, SIGNPOST, STALL_RED, STALL_BLUE, BENCH, CART, HAY,
    BARREL, CRATE, SACKS, FLOWER_POT, CAT, TOMCAT, KITTEN, WOODPILE, SCARECROW, CAMPFIRE,
    GRAVE, GRAVE_CROSS, GRAVE_TALL,
    PIER, BRIDGE, BOAT, MILL_WHEEL, FLOATING_LIGHT,
    COUNT
};

inline constexpr unsigned NORTH = 1, EAST = 2, SOUTH = 4, WEST = 8;

struct Size {
    Art art;
    int columns, rows;
    int fixed = -1;  // the game knows some cells by their number
};

inline constexpr int SHEET_COLUMNS = 32, SHEET_ROWS = 20, CELL = 16;
inline constexpr int WATER_FRAMES = 4;

inline constexpr std::array SIZES{
    Size{Art::CHIMNEY, 1, 1, 109}, Size{Art::CHIMNEY_BRICK, 1, 1, 316}, Size{Art::CAMPFIRE, 4, 1, 581},
    Size{Art::SNOWY_CHIMNEY, 1, 1, 633}, Size{Art::SNOWY_CHIMNEY_BRICK, 1, 1, 634}, Size{Art::HOLLOW, 1, 1, 179},
    Size{Art::PUDDLES, 6, 1, 202},
    Size{Art::COBBLE_EDGE, 16, 1}, Size{Art::FENCE, 16, 1}, Size{Art::LOW_WALL, 16, 1},
    Size{Art::WATER, WATER_FRAMES, 1}, Size{Art::OAK, 4, 4},
    Size{Art::LINDEN, 3, 3}, Size{Art::BLOSSOM, 3, 3}, Size{Art::BIRCH, 3, 4}, Size{Art::PINE, 3, 4},
    Size{Art::TALL_PINE, 3, 5}, Size{Art::DEAD_TREE, 3, 3}, Size{Art::BOULDER, 2, 2}, Size{Art::LOG, 2, 1},
    Size{Art::CAVE_MOUTH, 3, 2},
    Size{Art::WATERFALL, WATER_FRAMES, 3}, Size{Art::ROOF_RED, 3, 3}, Size{Art::ROOF_BLUE, 3, 3},
    Size{Art::ROOF_GREEN, 3, 3}, Size{Art::ROOF_THATCH, 3, 3}, Size{Art::GABLE_RED, 5, 3},
    Size{Art::GABLE_BLUE, 5, 3}, Size{Art::GABLE_GREEN, 5, 3}, Size{Art::GABLE_THATCH, 5, 3},
    Size{Art::WALL_LEFT, 1, 2}, Size{Art::WALL_RIGHT, 1, 2}, Size{Art::WALL_PLAIN, 1, 2},
    Size{Art::WALL_BRACE, 1, 2}, Size{Art::WALL_BRACE_BACK, 1, 2}, Size{Art::WALL_WINDOW, 1, 2},
    Size{Art::WALL_DOOR, 1, 2}, Size{Art::LOFT_LEFT, 1, 2}, Size{Art::LOFT_RIGHT, 1, 2},
    Size{Art::LOFT_PLAIN, 1, 2}, Size{Art::LOFT_BRACE, 1, 2}, Size{Art::LOFT_BRACE_BACK, 1, 2},
    Size{Art::LOFT_WINDOW, 1, 2}, Size{Art::STONE_LEFT, 1, 2}, Size{Art::STONE_RIGHT, 1, 2},
    Size{Art::STONE_PLAIN, 1, 2}, Size{Art::STONE_WINDOW, 1, 2}, Size{Art::STONE_DOOR, 1, 2},
    Size{Art::DOOR_SHUT, 3, 2},
    Size{Art::BELL_TOWER, 1, 2}, Size{Art::IVY, 1, 2}, Size{Art::LAMP, 1, 3}, Size{Art::WELL, 2, 3},
    Size{Art::NOTICE_BOARD, 2, 2}, Size{Art::SIGNPOST, 1, 2}, Size{Art::STALL_RED, 3, 3},
    Size{Art::STALL_BLUE, 3, 3}, Size{Art::BENCH, 2, 1}, Size{Art::CART, 3, 2}, Size{Art::HAY, 2, 2},
    Size{Art::WOODPILE, 2, 1}, Size{Art::SCARECROW, 1, 2}, Size{Art::GRAVE_TALL, 1, 2}, Size{Art::PIER, 3, 3},
    Size{Art::BRIDGE, 5, 3}, Size{Art::BOAT, 3, 2}, Size{Art::MILL_WHEEL, 2 * WATER_FRAMES, 2}};

// A piece's place on the sheet.
struct Stamp {
    int first = -1, columns = 1, rows = 1;
    constexpr int cell(int column = 0, int row = 0) const { return first + row * SHEET_COLUMNS + column; }
    constexpr int at(int number) const { return cell(number % columns, number / columns); }
};

// Fixed cells come first, then the large pieces, tall ones before low ones, and single cells fill the gaps.
constexpr std::array<Stamp, static_cast<std::size_t>(Art::COUNT)> arrange() {
    std::array<Stamp, static_cast<std::size_t>(Art::COUNT)> places{};
    std::array<bool, SHEET_COLUMNS * SHEET_ROWS> taken{};
    const auto fits = [&](int first, const Size& size) {
        if (first % SHEET_COLUMNS + size.columns > SHEET_COLUMNS || first / SHEET_COLUMNS + size.rows > SHEET_ROWS)
            return false;
        for (int row = 0; row < size.rows; ++row)
            for (int column = 0; column < size.columns; ++column)
                if (taken[first + row * SHEET_COLUMNS + column]) return false;
        return true;
    };
    const auto claim = [&](int first, const Size& size) {
        for (int row = 0; row < size.rows; ++row)
            for (int column = 0; column < size.columns; ++column) taken[first + row * SHEET_COLUMNS + column] = true;
        places[static_cast<std::size_t>(size.art)] = {first, size.columns, size.rows};
    };
    const auto settle = [&](const Size& size) {
        int first = 0;
        while (!fits(first, size))
            if (++first == SHEET_COLUMNS * SHEET_ROWS) throw "the sheet is full";  // seen while compiling
        claim(first, size);
    };
    for (const Size& size : SIZES)
        if (size.fixed >= 0) claim(size.fixed, size);
    for (int rows = SHEET_ROWS; rows > 0; --rows)
        for (const Size& size : SIZES)
            if (size.fixed < 0 && size.rows == rows) settle(size);
    for (std::size_t i = 0; i < places.size(); ++i)
        if (places[i].first < 0) settle({static_cast<Art>(i), 1, 1});
    return places;
}

inline constexpr auto PLACES = arrange();

constexpr Stamp stamp(Art art) { return PLACES[static_cast<std::size_t>(art)]; }
constexpr int tile(Art art, int column = 0, int row = 0) { return stamp(art).cell(column, row); }

}  // namespace town
