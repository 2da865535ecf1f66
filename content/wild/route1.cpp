// A friendly road through meadows: the windmill, the bridge, a camp by the lake, hives among the flowers.
#include "wild/plans.h"

namespace wild {
namespace {

using T = town::Art;

const Plan PLAN = paint::rows(R"(
xRxxPxxxxxPxxRxxPxxLxxPxxxxxP~~~xxxxxxxxxxL^i^L^^^^^^^^^
x.xxxxxLxx..xx...x.xxxx..Px.x~~~xxL..xP.xxxccc^^P^^^^^P^
xxxxBxxxxx...................~~~...........ccc^^^^^L^^^^
xPxxxx......,.....o..........~~~'''''''''''ccccccc^^^^^^
xxxxLx.....,,,..............~~~~''''''''''''''ccccccc^P^
Lx+++++++++.............O...~~~~'''''"'"''''''ccccccc^^^
xx+wwwwwww+.................~~~'"'"''"""""''u'''''cccccc
Lx+wwwwwww+................~~~~''"'''"'"''''"''"'''''ccc
xx+wwwwwww............,,...r~~~''''''''e'''''""'"''i'ccc
Lx+wwwwwww.o..........,,,,.~~~~'''''B''''''e'"'"'''''''.
xx+wwwwwww+...........,,,..~~~.i''''''''''',,,'''''''''.
R.+++++++++..........i.....~~~.'''''''''O',,,,,'''''''''
...............::::.......i~r~.'',,,''''''',,,'''''''''.
.i..........L:::::::::.....~~~..,,,,..i..::::::::.P.....
.....R.......::::::::::....~~~....,,.:::::::::::::......
############.....::......e.~~~......::::::::::::::::::::
##############...::........~~~.i.R.:::::::::...:::::::::
###################...e....~~~.:::::::::........::::::::
.........##################~~~####::::...'''i'..........
...,,,...::.###############~~~####::::.'''''''''....i..x
...,,,..:::.i....##########~~~####..,,,'''''''''',,,...B
xx..,.i.::..,,,........,...~~~..''',,,,,''R''''R',,,''.x
P.......::..,,........,,,.~~~~..''i,,,,,''''''''',L,''..
x....:::::........o.....,r~~~~..'''''''''''''''"""''''..
xL...::::::::.B...~~~~~~.~~~~...'''''''"""'''''""'''''..
x...:::::::::...~~~~~~~~~~~~~...'''O'""'''''''""''''BxxO
L....::::::::..~r~~~~~~~~~~~~...''''''''""'''''''''''xxx
x.....:::....~~~~~~~~~~~~~l~~r..''''''''''''''',,''''xxO
L..L........r~~~~~~.R..~~~~~~~~~''''''''''''',,,,'''''xx
.........x.~~~~l~~~....~l~~~~~~r~~''''''L'''''''''''.xxx
x....x..xBxx~~r~~~~~~~~~~~~~~~l~~~.'x'x'x'..'R'xxx'..xBx
LxxxxRxxxxxx....~~l~~~~~~~r~~~~~~..xBxxxOxxxxxxxPxxLxx.x
)");

const std::vector<Thing> THINGS{
    // the mill yard
    {Art::WINDMILL, 14, 12},
    {Art::SAILS, 13, 10},
    {T::HAY, 20, 14},
    {T::HAY, 12, 15},
    {T::CART, 21, 13},
    {T::SACKS, 14, 13},
    {T::SACKS, 19, 12},
    {T::SCARECROW, 6, 9},
    {T::BARREL, 13, 12},
    // the camp
    {Art::TENT, 3, 24},
    {T::LOG, 6, 26},
    {T::LOG, 10, 24},
    {T::CRATE, 11, 25},
    {T::BARREL, 12, 25},
    {T::WOODPILE, 3, 26},
    {T::BOAT, 14, 27},
    // along the road
    {T::SIGNPOST, 24, 16},
    {T::BENCH, 33, 16},
    {Art::SHRINE, 36, 14},
    {Art::SIGN_STONE, 48, 13},
    {T::ROCKS, 53, 13},
    // the meadows
    {Art::BEEHIVES, 44, 20},
    {Art::BEEHIVES, 39, 22},
    {Art::STANDING_STONE, 33, 10},
    // the quarry
    {T::BOULDER, 43, 5},
    {T::ROCKS, 48, 7},
    {Art::ORE_CART, 49, 8},
    {T::WOODPILE, 46, 8},
};

const std::vector<Point> LAMPS{{7, 14}, {18, 16}, {25, 16}, {31, 22}, {39, 13}, {51, 18}};

}  // namespace

town::Land route1(Season season) {
    Country land("route1", PLAN, season);
    for (const Thing& thing : THINGS) land.place(thing);
    land.site().bridge(26, 17, 5, 3);
    for (const Point lamp : LAMPS) land.site().lamp(lamp.x, lamp.y);
    land.campfire(8, 25);
    land.sources(COPPER, {{47, 6}, {54, 9}, {45, 5}});
    land.sources(TIN, {{51, 7}, {42, 3}});
    land.sources(PINE_LOG, {{52, 11}, {25, 7}});
    land.sources(FISH, {{20, 24}, {13, 27}, {29, 10}});
    land.sources(STRAWBERRIES, {{6, 21}, {21, 11}, {44, 18}});
    land.sources(HERB, {{3, 14}, {32, 20}});
    return land.finish();
}

}  // namespace wild
