#include "town/plan.h"

#include <vector>

#include "town/foreground.h"

namespace town {
namespace {

// The letters are explained in site.h.
const Plan WENDLEMOOR{
    "xPxxYxffPffYffffPf^^^^^^^^^^^^^^^^^^^~~^^^^^^^^^^^^^P^^P^^^^^^^^",  // row 0
    "xxxxxxPfffffffPfff^^^^^P^^^^^^^^P^^^^~~^Y^^^^Y^^^P^^^^^^^^^^^^^P",
    "YxxPxxfLf.........^^Y^^^^^P^^^^^^^^P^~~^^^^^^^^^^^^^^P^^^^P^^^^^",
    "xxxxxx............cccccccccccccccccccVVccccccccccccccccccccccccc",
    "xxYxxxL.,.........cccccccccccccccccccVVccccccccccccccccccccccccc",
    "xxxxxx.....#Y#...,cccccccccccccccccccVVccccccccccccccccccccccccc",
    "fff.,,...#######.,,..................~~..............P...ffBfffP",
    "fYf.....#########,,..................~~i................fffffiff",
    "ff..,...#########::..................~~......::::........fOfffff",  // row 8
    "ff.O...,#########::..................~~,...::::::.........ffffff",
    "ff.,,..,,#######::::::::::::::::::::.~~...:::::..........fffOfff",
    "i.++++.+++#####.::::::::::::::::::::~~~...:::...........Offfffff",
    "fP+kkskkk+::.,,.i.::....i,,,...i..~~~~~...::............fffffPff",
    "ff+kksskk+::.,,,..::....,,,...~~~~~~~~.,.:::........Y.....ffffBf",
    "Yf++++++++:.,,..i.::...,B..R.~~~~~~~.,,i.:::..........B..ffffffP",
    "ff........:.......::.........~~~.,,..L...::.............Bffififf",
    "f.........:.......::.........~~..........::................fffff",  // row 16
    "fP........:.......::.........~~..........::...............ffLfff",
    "ff........:.......::.........~~..........::.................fffP",
    "f.i.......:.......::.........~~........P.::...............iffiff",
    "+############################~~###################..............",
    "+############################~~#################################",
    "+############################~~#################################",
    "..,.........::....i..........~~....,.....::.......##############",
    "fff.........::...............~~..........::.................ffff",  // row 24
    "ffi.........::...............~~..........::.................ffff",
    "Lff.........::..........O....~~..........::.,.,B............ffff",
    "ffi.........::..........,...~~~,.........::....,,...........fBff",
    "fff.........::...........,~~~~,,.........::.L..,,..........ifffL",
    "ffffi.:::::::::::::......~~~~......::::::::.................Lfff",
    "ffffff......::..........~~~..............::...........%%%%%%%fBf",
    "Bfffff......::.........~~~~.............:::...........%.....%fff",
    "fffiff......::.........~~~..........L...::............%.....%ffP",  // row 32
    "fBffff......::.........r~..............:::............%.....%fff",
    "fffff.......::.........~~...........::::::............%.....%fYf",
    "PffY....:::::::::::::..~~......::::::::::::...........%.....%fff",
    "ffff....::::::::::::::.~~...:::::::::...::::..........%%%.%%%ffY",
    "ffL........:::.....::::~~..::::::........::::::::::::::::::fffff",
    "fff.......:::.......:::~~:::::.++++++++++::::::::::::::::::iffif",
    "fPf......i:::.........:~~::::..+........+...::.............fffff",
    "fff......:::.B........:~~......+........+.,,::.+++++++++++.fffPf",  // row 40
    "Lfff,,..:::...~~~~~..::~~......+.R..R..R+,,.:::+.........+..ffff",
    "ffLff..::......~l~~~.::~~...................:::+.........+..fffP",
    "fffff..::......~~~r~.::~~~..O...........,,...::...O......+..Pfff",
    "ffffif.::......~~~~..::~~~~..............,...::+.......R.+..ffff",
    "ffffff.::............::.~~~~................,::+++++++++++..fPff",
    "fOffff.::...........:::..~~~~...........,....::............BfffB",
    "fffifi.::::.........::....~~~~.....::...,.,..::...........ffffff",
    "Pffff..:::.......::::::::i.~~~.....::.......:::..........;ffPfLf",  // row 48
    "ffBf...::::;....::::::::::..~~.....::.......:::..........fPfffff",
    "ffff....:::::..:::::::::::::~~:::::::.......::...........fffffff",
    "fff......:::::::::::::::::::~~:::::::::::...::...........ffffBff",
    "fLf.........::::::::::::::..~~.....:::::::::::::::::::::.ffPffff",
    "fff..............::::::::...r~..i.......::::::::::::::::.fffffPf",
    "fff.............:::.........~~...,........................ffPfff",
    "Pfff...........:::..........~~~.,,,+++++.+++++..........L.fffffP",
    "ffffi..........:::.........;~~~~...+wwwwwwwww+.++++.+++++..fffff",  // row 56
    "fYfff.........:::i.........B.~~~...+wwwwwwwww+.+kkkkkkkk+...fPfi",
    "fffff.........::.....R........~~...+wwwwwwwww+.+kkkkkkkk+...ffff",
    "Bffff.........::..............~~..,+wwwwwwwww+.+kkkkkkkk+...fffB",
    "ffPfff..::::::::..............r~L,,+wwwwwwwww+.+kkkkkkkk+...ffff",
    "ffffffif::::::::.,,...........~~...+++++++++++.++++++++++...Bfff",
    "fffffff.......::..............~~............................ffff",
    "fL..........L.:::,,...........~~...............i.....i.....Pffff",
    "ff.......,.....::.,..........~~~........++++.+++++........fffPfi",  // row 64
    "ff.......,O....:::::::::::...~~.........+wwwwwwww+.....,.fffffff",
    "ff........,....:::::::::::...~~.........+wwwwwwww+....,,,PffifPf",
    "Pf.......,,,...::............~~.........++++++++++.......fffffff",
    "ff.............::............~~.................R........fPffLff",
    "ff..........R..:::...i.....L,~~..........,..............fffffffi",
    "ff...::...i....:::.........,,~~...::....,,,..O..........PffPffff",
    ".....::........;:::......B...~~...::......,,,,.........i.ffffffP",
    ".....::....L....:::..O.....i.~~...::.....;P..i...........fffffff",  // row 72
    ".....::.........:::.,........~~...::.....................PffLfff",
    ".....::......i..:::,,,....i..~~...::........Y.....Y......,ffffff",
    ".....::::::::::::::::::::::::~~:::::::::::...............ffffPff",
    ".....::::::::::::::::::::::::~~:::::::::::....,..........fffffff",
    ".....,.::..i..::::..i........~~.........::...,,,....O..,.fffffff",
    "...i,,,::..r~~~~~~~~~~~~~rr~~~~.......i.::....,....,,...Yfifffff",
    ".......::.~~~~~~~~~~~~~~~~~~~~~.........::..O...O..,,,.ffffffffB",
    ".......::i~~~~~~~~~~~~~~~~~l~~~.........::.............ffYffifff",  // row 80
    ".......::.~~~~~~~~~~~~~~~~~~~~~.........::...........Lffffffffff",
    ".......::.~~~~~~~~~~~~~~~~~~~~~~........::.Y...P....fffffffffYff",
    ".......::.r~~~~~~~~~~~~~~~~~~~~r........::..........PffffffffffO",
    ".......::.~~~~~~~~~~~~~~~~~~~~~~.......:::.........ffffifffPfiff",
    ".......::r~~~~~~~~~~~~~~~~~~~~~~.......:::..L......ffffffBffffff",
    "...::::::~~~~~~~~~~~~~~~~~~~~~~~..:::::::..........ffffffffifYff",
    "...:::::~l~~~~~~~~~~~~~~~~~~~~~~r~:::::::..........ffffffffffffB",
    "......~r~~~~~~~~~~~~~~~~~~~~~~~~~~r~...............fffffYffPffff",  // row 88
    ".....~r~~~~~~~~~~~~~~~~~~~~~~~~~~~~r~.........Y.....ffffffffffif",
    ".P..~~~~~l~~~~~~~~~~~~~~~~~~~~~l~~~~~~...P..........fPfPffffPfff",
    ".....r~~~~~~~~~~~~~~~~~~~~~~~~~~~l~~~.i.........,,..ffffffffffff",
    "......~~l~~l~~~~~~~~~~~~~~~~~~~~~~~~r..........,,.,.PffffffifOff",
    "P..Y.,r~~~~~~~~~~~~~~~~~~~~~l~~~~~~~~~.....O...,,..fffPfffffffff",
    "...i,,.~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~.P......,,,.PffffBffLffPf",
    ".P..L..~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~........L...ffPffffffffff",
};

const std::vector<House> HOUSES{
    // the shops and the inn
    {.x = 19, .y = 9, .roof = Art::ROOF_RED, .facade = "[|WD/W\\W]", .loft = "[W/W|W\\W]", .gables = {2},
     .chimney = 7, .link = "wendlemoor_wendlemoorinn", .sign = Art::SIGN_INN, .sign_at = 4},
    {.x = 29, .y = 9, .roof = Art::ROOF_GREEN, .facade = "[WD/W]", .loft = "[W/\\W]", .gables = {0},
     .chimney = 4, .door = Art::DOOR_GREEN, .link = "wendlemoor_potion", .sign = Art::SIGN_POTION, .sign_at = 3},
    {.x = 3, .y = 19, .roof = Art::ROOF_BLUE, .facade = "[W/D\\W]", .gables = {1}, .chimney = 5,
     .door = Art::DOOR_BLUE, .link = "wendlemoor_weapons", .sign = Art::SIGN_WEAPONS, .sign_at = 4},
    {.x = 11, .y = 19, .roof = Art::ROOF_THATCH, .facade = "[W/D\\W]", .dormers = {2, 4}, .chimney = 1,
     .link = "wendlemoor_armor", .sign = Art::SIGN_ARMOR, .sign_at = 4},
    {.x = 21, .y = 19, .roof = Art::ROOF_BLUE, .facade = "[W D W]", .dormers = {1}, .chimney = 5,
     .link = "wendlemoor_wm_blacksmith", .sign = Art::SIGN_SMITH, .sign_at = 4, .stone = true},
    {.x = 32, .y = 19, .roof = Art::ROOF_RED, .facade = "[WD/W]", .gables = {0}, .chimney = 4,
     .door = Art::DOOR_BLUE, .link = "wendlemoor_wm_crafting", .sign = Art::SIGN_CRAFT, .sign_at = 3},
    // homes whose people go for walks
    {.x = 6, .y = 34, .roof = Art::ROOF_THATCH, .facade = "[WO/W]", .dormers = {2}, .chimney = 4},
    {.x = 15, .y = 34, .roof = Art::ROOF_RED, .facade = "[W/O\\W]", .gables = {1}, .chimney = 1},
    {.x = 27, .y = 34, .roof = Art::ROOF_GREEN, .facade = "[W/O\\W]", .gables = {1}, .chimney = 5},
    {.x = 2, .y = 69, .roof = Art::ROOF_RED, .facade = "[W/O\\W]", .loft = "[W/W\\W]", .gables = {1}, .chimney = 5},
    {.x = 32, .y = 69, .roof = Art::ROOF_BLUE, .facade = "[WO/W|W]", .gables = {3}, .chimney = 1},
    // houses that stay shut
    {.x = 44, .y = 19, .roof = Art::ROOF_GREEN, .facade = "[W/d\\W]", .gables = {1}, .chimney = 1},
    {.x = 3, .y = 28, .roof = Art::ROOF_BLUE, .facade = "[W/d\\W]", .gables = {1}, .chimney = 5},
    {.x = 15, .y = 28, .roof = Art::ROOF_GREEN, .facade = "[W/d\\W]", .dormers = {1, 4}, .chimney = 5},
    {.x = 33, .y = 28, .roof = Art::ROOF_RED, .facade = "[Wd/W]", .gables = {0}, .chimney = 4},
    {.x = 50, .y = 28, .roof = Art::ROOF_RED, .facade = "[W d W]", .dormers = {2, 4}, .chimney = 1, .stone = true},
    {.x = 46, .y = 36, .roof = Art::ROOF_BLUE, .facade = "[W d W]", .loft = "[ W W ]", .gables = {1}, .chimney = -1,
     .stone = true},
    {.x = 9, .y = 46, .roof = Art::ROOF_GREEN, .facade = "[Wd/W]", .dormers = {3}, .chimney = 1},
    {.x = 32, .y = 46, .roof = Art::ROOF_THATCH, .facade = "[W/d\\W]", .dormers = {1, 5}, .chimney = 3},
    {.x = 48, .y = 51, .roof = Art::ROOF_THATCH, .facade = "[W/d\\W|]", .gables = {1}, .chimney = 6},
    {.x = 5, .y = 59, .roof = Art::ROOF_BLUE, .facade = "[W/d\\W]", .loft = "[W\\W/W]", .gables = {1}, .chimney = 1},
    {.x = 20, .y = 64, .roof = Art::ROOF_RED, .facade = "[W/d\\W]", .loft = "[W/W\\W]", .dormers = {2, 4}, .chimney = 5},
    // the fisher's hut and the mill
    {.x = 1, .y = 84, .roof = Art::ROOF_THATCH, .facade = "[Wd/W]", .dormers = {2}, .chimney = 4},
    {.x = 32, .y = 85, .roof = Art::ROOF_RED, .facade = "[W d W]", .loft = "[W W W]", .gables = {1}, .chimney = 5,
     .stone = true},
};

struct Thing {
    Art art;
    int x, y;
};

const std::vector<Thing> THINGS{
    // the green
    {Art::WELL, 11, 9}, {Art::STALL_RED, 8, 4}, {Art::STALL_BLUE, 14, 4}, {Art::NOTICE_BOARD, 16, 6},
    {Art::BENCH, 5, 8}, {Art::BARREL, 7, 5}, {Art::CRATE, 17, 4}, {Art::SACKS, 13, 3}, {Art::SCARECROW, 5, 12},
    {Art::SIGNPOST, 20, 13},
    // in front of the shops
    {Art::FLOWER_POT, 21, 10}, {Art::FLOWER_POT, 23, 10}, {Art::BARREL, 27, 9},
    {Art::BENCH, 25, 10}, {Art::BENCH, 33, 10}, {Art::ROCKS, 36, 6}, {Art::ROCK, 39, 6}, {Art::WOODPILE, 25, 20},
    {Art::BARREL, 17, 20}, {Art::FLOWER_POT, 33, 20}, {Art::FLOWER_POT, 35, 20}, {Art::CART, 21, 24},
    {Art::SACKS, 20, 24},
    // the road to the west is closed
    {Art::CRATE, 1, 20}, {Art::BARREL, 1, 22},
    // the quarry
    {Art::BOULDER, 49, 7}, {Art::ROCKS, 54, 7}, {Art::CART, 46, 12}, {Art::LOG, 52, 16}, {Art::WOODPILE, 49, 14},
    // the little wood behind it
    {Art::FERN, 58, 8}, {Art::MUSHROOMS, 60, 10}, {Art::FERN, 62, 11}, {Art::HERBS, 58, 11}, {Art::STUMP, 60, 13},
    {Art::FERN, 59, 14}, {Art::MUSHROOMS, 58, 13}, {Art::LOG, 60, 15}, {Art::FERN, 62, 16}, {Art::TALL_GRASS, 59, 17},
    {Art::HERBS, 62, 18}, {Art::FERN, 60, 19},
    // around the houses
    {Art::BARREL, 10, 28}, {Art::WOODPILE, 22, 28}, {Art::CRATE, 39, 28}, {Art::BARREL, 12, 34},
    {Art::FLOWER_POT, 17, 35}, {Art::FLOWER_POT, 19, 35}, {Art::WOODPILE, 34, 34}, {Art::FLOWER_POT, 29, 35},
    {Art::FLOWER_POT, 31, 35}, {Art::BARREL, 15, 46}, {Art::HAY, 52, 44}, {Art::CART, 40, 47}, {Art::HAY, 56, 51},
    {Art::SACKS, 47, 51}, {Art::SCARECROW, 40, 58}, {Art::SCARECROW, 52, 59}, {Art::WOODPILE, 12, 59},
    {Art::BARREL, 27, 64}, {Art::CRATE, 28, 64}, {Art::BENCH, 15, 40},
    // cats who have noticed who cooks where
    {Art::TOMCAT, 48, 20}, {Art::KITTEN, 17, 29}, {Art::CAT, 34, 47},
    // graves
    {Art::GRAVE, 55, 32}, {Art::GRAVE_CROSS, 57, 32}, {Art::GRAVE, 59, 32}, {Art::GRAVE_TALL, 55, 34},
    {Art::GRAVE, 59, 34}, {Art::GRAVE_CROSS, 55, 35},
    // the fire place
    {Art::LOG, 17, 51}, {Art::LOG, 22, 51}, {Art::BENCH, 19, 48}, {Art::BARREL, 24, 49}, {Art::SIGNPOST, 26, 49},
    {Art::STALL_RED, 15, 49},
    // the shore
    {Art::BOAT, 17, 81}, {Art::BOAT, 10, 87}, {Art::BARREL, 2, 85}, {Art::SACKS, 39, 85},
    {Art::CRATE, 40, 87}, {Art::BENCH, 21, 77}, {Art::BARREL, 25, 77}, {Art::CRATE, 18, 77}, {Art::FLOWER_POT, 4, 70},
    {Art::FLOWER_POT, 7, 70}, {Art::WOODPILE, 9, 69}, {Art::HAY, 42, 75},
};

struct Source {
    maps::Node node;
    Art picture;
    std::vector<paint::Point> places;
    int winter_icon = -1; // a row of the icon sheet, where snow changes it
};

constexpr int SNOWED_PINE = 7;

// Beginners find the first of everything here. A player works from the next tile, so one side stays open.
const std::vector<Source> SOURCES{
    {{.skill = "Mining", .product = "Copper Ore", .difficulty = 1, .xp = 18, .ready = {}}, Art::ROCK,
     {{44, 6}, {46, 6}, {51, 8}, {50, 11}}},
    {{.skill = "Woodcutting", .product = "Pine Log", .difficulty = 1, .xp = 16, .ready = {}}, Art::STUMP,
     {{44, 12}, {45, 14}, {49, 13}, {39, 12}}, SNOWED_PINE},
    {{.skill = "Foraging", .product = "Wild Herb", .difficulty = 1, .xp = 12, .ready = {}}, Art::FERN,
     {{20, 14}, {16, 13}, {42, 44}, {17, 62}}},
    {{.skill = "Foraging", .product = "Strawberries", .difficulty = 1, .xp = 12, .ready = {}}, Art::BUSH,
     {{42, 46}, {43, 45}, {33, 54}}},
    {{.skill = "Foraging", .product = "Blueberries", .difficulty = 1, .xp = 12, .ready = {}}, Art::BUSH,
     {{21, 68}, {23, 67}, {58, 54}}},
    {{.skill = "Fishing", .product = "Raw Fish", .difficulty = 1, .xp = 14, .ready = {}}, Art::LILIES,
     {{17, 79}, {11, 80}, {30, 26}, {38, 10}}},
    {{.skill = "Cooking", .product = "", .ready = {}}, Art::CAMPFIRE, {{20, 50}}},
};

// The lights that hang in the village tree when there is snow.
const std::vector<Thing> TREE_LIGHTS{
    {Art::STAR, 12, 1}, {Art::CANDLES, 12, 2}, {Art::CANDLES, 12, 3}, {Art::CANDLES, 11, 4}, {Art::CANDLES, 12, 4},
    {Art::CANDLES, 13, 4},
};

const std::vector<paint::Point> LAMPS{
    {8, 8}, {17, 12}, {28, 11}, {10, 23}, {20, 20}, {32, 23}, {36, 10}, {2, 23}, {43, 20}, {48, 24}, {58, 20},
    {14, 30}, {11, 37}, {40, 31}, {26, 41}, {18, 47}, {26, 53}, {43, 49}, {13, 61}, {18, 67}, {9, 77}, {19, 77},
    {27, 77}, {39, 77}, {9, 84}, {39, 84}, {12, 79},
};

// For the evening: small lanterns that people have sent out on the lake.
const std::vector<paint::Point> FLOATING_LIGHTS{
    {10, 90}, {13, 92}, {17, 89}, {22, 91}, {27, 89}, {31, 91}, {34, 90}, {11, 85}, {28, 84}, {25, 81}, {20, 84},
};

const std::vector<paint::Point> IVY{
    {20, 9}, {9, 19}, {34, 9}, {15, 34}, {8, 69}, {38, 85}, {46, 36}, {6, 34}, {54, 51}, {32, 46},
};

// Where the moon reaches the ground.
const std::vector<paint::Point> MOONLIGHT{
    {5, 12}, {14, 2}, {24, 13}, {34, 5}, {36, 14}, {24, 24}, {46, 10}, {56, 10}, {36, 28}, {50, 42}, {36, 58},
    {24, 58}, {48, 66}, {21, 71}, {14, 85}, {24, 84}, {41, 90}, {3, 91}, {46, 80},
    {52, 88}, {50, 58}, {56, 72},
};

}  // namespace

Land wendlemoor(Season season) {
    const std::vector<std::string> rows = with_foreground(WENDLEMOOR);
    Site site({rows.begin(), rows.end()}, season);
    for (const House& house : HOUSES) site.house(house);
    for (const Thing& thing : THINGS) site.place(thing.art, thing.x, thing.y);
    for (const Thing& light : TREE_LIGHTS) site.hang(light.art, light.x, light.y);
    for (const paint::Point place : LAMPS) site.lamp(place.x, place.y);
    for (const paint::Point place : MOONLIGHT) site.moonlight(place.x, place.y);
    for (const paint::Point place : FLOATING_LIGHTS) site.floating_light(place.x, place.y);
    for (const paint::Point place : IVY) site.ivy(place.x, place.y);
    site.light(12, 4, {7, 190, 255, 170, 100});  // the village tree shines over the green
    site.hang(Art::BELL_TOWER, 51, 30);

    site.bridge(28, 19, 4, 3);
    site.bridge(27, 49, 4, 2);
    site.bridge(28, 74, 4, 2);
    site.pier(22, 38, 4, 2);
    site.pier(12, 78, 5, 4);
    site.mill_wheel(30, 85);
    site.campfire(20, 50);

    for (const Source& source : SOURCES) {
        maps::Node node = source.node;
        if (season == Season::WINTER) node.icon = source.winter_icon;
        for (const paint::Point place : source.places) site.node(place.x, place.y, node, source.picture);
    }

    // The road to the east leaves the town three tiles wide.
    site.pad(63, 21, "wendlemoor_route1_1");
    site.pad(63, 22, "wendlemoor_route1_2");
    site.pad(63, 23, "wendlemoor_route1_3");
    site.lay_pictures();
    return site.close();
}

}  // namespace town
