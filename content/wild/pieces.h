// What stands only in the open country: old trees, mushrooms, ruins, camps, ice and the dragon's treasure. The sheets
// wild.png and wild_winter.png hold it under the same numbers.
//
// A new piece: name it in `Art`, write its painter, declare that in painters.h and add a line to the table in
// pieces.cpp. Its place on the sheet is found by itself.
#pragma once

#include <string_view>
#include <vector>

#include "maps/document.h"
#include "town/brush.h"

namespace wild {

using town::Look;
using town::Season;

enum class Art {
    // trees
    ELDER_TREE,
    OLD_OAK,
    APPLE_TREE,
    ROOT_ARCH,
    LOG_BRIDGE,
    // what grows below them
    TOADSTOOL,
    TOADSTOOLS,
    SMALL_TOADSTOOLS,
    GLOWCAPS,
    TALL_GLOWCAPS,
    APPLES,
    DARK_FERN,
    // the road and its people
    WINDMILL,
    SAILS,
    TENT,
    SHRINE,
    BEEHIVES,
    BASKET,
    SIGN_STONE,
    ORE_CART,
    // what others have left
    TOWER,
    TOWER_STUMP,
    BROKEN_WALL,
    ARCH,
    PILLAR,
    FALLEN_PILLAR,
    STANDING_STONE,
    LEANING_STONE,
    RUNE_STONE,
    // goblins and orcs
    HIDE_TENT,
    TOTEM,
    STAKES,
    WAR_DRUM,
    // the mountain
    ROCK_GROUND,
    ROCK_GROUND_CRACKED,
    ROCK_GROUND_PEBBLES,
    STEPS,
    ICE_FALL,
    ICE,
    ICE_CRACKED,
    CAIRN,
    WAY_POLE,
    // the dragon's place
    RIBS,
    SKULL,
    HOARD,
    GOLD_HEAP,
    GOLD_SCATTER,
    SCORCH,
    HORN_PILLAR,
    COUNT
};

// A light in one of a piece's cells.
struct Shine {
    int column = 0, row = 0;
    maps::Light light{0, 0, 0, 0, 0};  // most have none
};

// How a piece is built and stands. The footprint tells of its lowest rows, one letter a cell:
//   #  solid      .  lies flat and changes nothing
//   =  a way, even over water or rock
//   a blank  hangs over people, like all rows above
struct Piece {
    Art art;
    int columns, rows;
    paint::Canvas (*paint)(const Look&);
    std::vector<std::string_view> footprint;
    Shine shine = {};
    int frames = 1;  // the painter puts the whole frames side by side
};

const Piece& piece(Art art);
int cell(Art art, int column = 0, int row = 0);  // a cell's number on the sheet, in the first frame
const paint::Canvas& tileset(Season season);

}  // namespace wild
