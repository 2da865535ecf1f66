// Hills and walls of rock: the ruined watchtower, an orchard gone wild, a goblin camp and the way into the mine.
#include "wild/plans.h"

namespace wild {
namespace {

using T = town::Art;

const Plan PLAN = paint::rows(R"(
xxx^^^^^^^^^^^^^^^^^^^^^...:::...^^^^~~^^^^^^^^^^^^^^^^^
Pxx^^P^^^^^^^^^^^^^^^^^^.P.:::.P.^P^^~~^^^^^^^^^^^^^^^^^
xxx^^^^^^^^^^^^^P^^^^P^^...:::...^^^^~~^^^^^P^^^^^^P^^^^
xxx^^P^^o^^^o^^^^^Y^^^^^...:::...^^^^~~^^Y^^^^^^P^^^^^P^
xYx^^^^^^^^^^^^^^^^^^^^^...:::.B.cc^^~~^^^^^^^^^^^^^^^^^
xxxccc^^^^^^^^^^^^^^Dccc...:::...cc^^~~^^^^^^^^^^^^^Y^^^
xPxccc^^^^^^^^o^^^^^^cccL..:::...ccccVVcccccccccccc^^^^^
xxxccc^^^^^^^^^^^^^^^ccc...:::.....ccVVcccccccccccc^^^^^
xxx...cccc^^^^^^^^ccc....i.:::.i...ccVVcccccccccccc^^^^^
Yxx...cccc^^^^^^^^ccc...O..:::.....~~~~......:::...ccccc
xx....ccccccccccccccc....i.:::.i...~~~~~~..:::::::.ccccc
xx.o......cccccccc.........:::..,,.~~~~~~..:::::::.ccccc
Y.........cccccccc...''L...:::..,,,.~~~~.i..:::.........
x.x........i.::...i'''''..::::..,,...~~~....:::.....P..x
xx..u........::...''''''.:::::..u....~~~.:::::.''''...Dx
Yx......O....::....'''e::::::.:::::::~~~:::::''''''''''x
xx......,....::..i...::::::::::::::::~~~::.'''e'''B''''x
P......,,,,..::.::::::::::::::::...e~~~~''''''"''''''''P
.....B...o.:::::::::::::::.e........~~~~'L,,'""""''''''.
::::::::::::::::::::::::.....''''''.~~~.',,,"'"""''"'''.
::::::::::::::::::....:::..'''n'Bi''~~~..,,,'''''e"'"'''
:::::::::::::.....,...:::O.''''"'''~~~~.....'''''''''''.
.....,,.........o,,,,..:::..'''"""'~~~~.i..xLx'''.....Y.
x..,,,,...o......,,,....:::..'"'''.~~~~....xxxxxxY......
L.+++++..+++'++...+++++..:::.....L.~~~....xxxxxxxxx.....
x.........'''''''.....+..::::.n....~~~...xPxxxxLxxx....P
Px......'''''A'''''...+...::::::..~~~~..xxxxxxxxxxL....x
x..''A'''A'''''''A''..+.....::::::~~~~:::PxxxPxxxxxx..xx
xD''''a'''a'''''''"''A..,.i....:::~~~:::::::::::::::xDxx
xxx''''''''i'''"i''''..,,,.'''i..~~~~::vvvvvvvvvvvvvvxxx
Pxx''''''''''A'''"''i...'''''''''~~~~xxxvvvvvvvvvvvvvvxY
xxx'A''"A'''''a'''A'..R''''o'''''~~~.xxxvvvvvvvvvvvvvvxx
Lxx''''"'a"''''''''....''''''''''~~~..xxvvvvvvvvvvvvvvxP
xx.i''"i''''i'''''i.....B"""'"'e'~~~..Pxxvvvvvvvvvvvxxxx
L...''''''A''''''''.....'"""'"''.~~~..xxxxvvvvvvvvxxxxxx
x...'A'''''a"""A'''a.....'""''''~~~~...xxxxxvvvvvxxxxxxP
Px....a'''''''i'a''......'e'''''~~~~..xxPxxxxxxxxxxxPxxx
xx......A'''''''''........''''L'~~~...xxxxxxxxxxxxxxxxxx
xP..........'D'''A..........'''.~~~....xxxxxxxxxxPx.PxxL
x...YxxxDxxxxxxxxxxxxxxxxxxxxY..~~~.PxxPxxPxxxLxxxx..xxx
)");

const std::vector<Thing> THINGS{
    // the watchtower's hill
    {Art::TOWER, 11, 8},
    {Art::STEPS, 12, 12},
    {Art::BROKEN_WALL, 7, 7},
    {Art::FALLEN_PILLAR, 17, 7},
    {Art::PILLAR, 11, 14},
    {Art::PILLAR, 16, 14},
    {Art::ARCH, 12, 17},
    // the mine
    {Art::ORE_CART, 49, 10},
    {T::BARREL, 43, 9},
    {T::CRATE, 42, 9},
    {T::ROCKS, 50, 12},
    {T::WOODPILE, 41, 11},
    // the orchard and what is left of its keeper's hut
    {Art::BASKET, 14, 28},
    {Art::BEEHIVES, 2, 37},
    {T::CART, 6, 25},
    {Art::TOWER_STUMP, 21, 37},
    // the goblins and what they took
    {Art::HIDE_TENT, 41, 29},
    {Art::HIDE_TENT, 48, 30},
    {Art::TOTEM, 46, 28},
    {Art::STAKES, 39, 33},
    {Art::STAKES, 50, 34},
    {Art::WAR_DRUM, 44, 32},
    {T::SACKS, 48, 32},
    {T::CRATE, 49, 32},
    {T::BARREL, 43, 34},
    // over the brook
    {Art::LOG_BRIDGE, 35, 17},
    {Art::LOG_BRIDGE, 32, 29},
};

const std::vector<Point> LAMPS{{4, 18}, {22, 16}, {26, 4}, {25, 25}, {44, 9}, {48, 9}};

}  // namespace

town::Land route2(Season season) {
    Country land("route2", PLAN, season);
    for (const Thing& thing : THINGS) land.place(thing);
    land.site().cave(46, 8, "");
    for (const Point lamp : LAMPS) land.site().lamp(lamp.x, lamp.y);
    land.campfire(46, 31);
    land.sources(IRON, {{46, 14}, {34, 8}, {48, 12}});
    land.sources(COAL, {{40, 9}, {47, 15}, {20, 11}});
    land.sources(PINE_LOG, {{24, 14}, {41, 21}});
    land.sources(BLUEBERRIES, {{5, 11}, {20, 22}});
    land.sources(FISH, {{39, 12}});
    return land.finish();
}

}  // namespace wild
