// The mountain road: three walls of rock, a fall that froze in the air, and the dragon above them all.
#include "wild/plans.h"

namespace wild {
namespace {

using T = town::Art;

const Plan PLAN = paint::rows(R"(
hhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhhh
hhhhhhhhhhhPhhhhhhhCCCCCCCCCCCCCCCCCCCCCCCCCCChh
hhhhhPhhhhhhhhhhYhhCCCCCCCCCCCCCCCCCCCCCCCCCCChh
hhhhhhhhhhhhhhhhhhhCCCCCCCCCCCCCCCCCCCCCCCCCCChh
hhhPhhhhhhhhhPhhhhhb****bbbbbbbbbbbbbbbbbbbbbbhh
hYhhhhhhYhhhhhhhhhhb******bbbbbbbbbbbbbbbbbbbbhh
hhhhhhhhhhhhhhhhhhhb***bbb==b=b=====b======bbbhh
CCCCChhhhhhhhhhhPhhbbbbbbb==================bbhh
CCCCCCCCCCCCChhhhhhbbbbbb===================bbhh
CCCCCCCCCCCCCCCChhhbbbbb:===================bbhh
CCCmmCCCCCCCCCCChhhbbb::::=b=b===b======b==b**hh
CCCmmmmm::mmmCCCCCCbbb::::bbb********bbbb*****hh
CCo___:::::mm___CCCCCCCCCCCbbbb***CCCCCCCCCCCCCC
CC______:::m____CCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCC
CC_______:::mmmmmmmCCCCCCCCCCCCCCCCCCCCCCCCCCCCC
CCCmmmmmm:::mmmmmDmmm:::mmmCCCCCCChhhhhzzCCCCCCC
CCPmmmmm__:::::mmmmmm::::_______mmhhhhzzzzzzzhhh
CCmm_______:::::::::m:::::_Y______hhhhzzzzzzhhhh
CCC___________::::::::::::::____Pmhhhhzzzzzhhhhh
CCmm___________mm_::::::::::::__m_CCCCCzzzzCCCCC
CCmmmmmmmmm__Pmm_______:::::::____CCCCCzzzzCCCCC
CCCmmmmmmmmmmmmmm_______m::::::_DmCCCCCzzzzCCCCC
CCCCCCCmmmmmmmmmmmmmmmmmmmm::::mmmhhhhhzzzzhhhhh
CCCCCCCCCCCCCCCmmmmmmmmCCCCCCCCCCCCCCCCzzzzCCCCC
CCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCzzzzCCCCC
CCCmmmmCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCzzzzCCCCC
CCmmm_____mmmmmCCCCCCCC__mmm:::mmmmmmmmzzzzzzCCC
CCmm_________mmmmmm______::::::mmmmzzzzzzzzzzzCC
CCC___o______Pmmmmmm:::::::::::mmmmzzzzzzzzzzmCC
CCmP_________::::::::::::::::::mmmmmmmzzzzzzzCCC
CC___mmmm:::::::::::::::::::_____P__mmzzzzzzzmCC
CC___mm:::::::::::::::mmm_P________mmmmommm___CC
CCC__mm::::::::mmmmmmmmmmmm_______mmmmmmm__o_CCC
CCCmmmm:::::mmmmmDmmmCCCCCCCCCmmmmmmmmmmmmm___CC
CCCCCCCCCCCCCmmmmmmmmCCCCCCCCCCCCCCCCCmmmmmmmCCC
CCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCCC
CCCCCCCCCCCCCCCCCCCCC'''''''''CCCCCCCCCCCCCCCCCC
xx''''':::'''CCCCCCCC''''''__________'CCCCCCCCCC
xx''''':::'________'''''______________''''''''xx
Pxx'''':::_________''P''''_____________''P____xP
xxx'o'':::''_____''''''''e''''''''Y'''''____oxxx
Pxx''''::::::'''''''''''''''P'''''''''mmmm____xP
xxxmmm':::::::::::::::''''''''''''''''momm'''xxx
xxYmmm'':::::::::::::::::'''''''''''''mmmmm''xxP
xxxmmm''''':::::::::::::::..P.''''''D''''''''xxx
'P'''Y''''''''''''.P::::::...Pmmm''''''''''''xxP
''''''xxxxxxxx''''.....:::....mm'''''xPxxPx''xxx
''''xPxxYxxPxxxPx'.....:::....PxxYxxxxxxxxxxx'Px
)");

const Exchange MOUNTAIN{
    {T::BASALT, Art::ROCK_GROUND},
    {T::BASALT_CRACKED, Art::ROCK_GROUND_CRACKED},
    {T::BASALT_EMBERS, Art::ROCK_GROUND_PEBBLES},
    {T::WATER, Art::ICE_CRACKED},
    {T::WATER_CALM, Art::ICE},
};

const std::vector<Thing> THINGS{
    {Art::STEPS, 7, 36},
    {Art::STEPS, 28, 25},
    {Art::STEPS, 21, 14},
    {Art::ICE_FALL, 38, 25},
    // marks along the road
    {Art::CAIRN, 11, 39},
    {Art::WAY_POLE, 17, 28},
    {Art::CAIRN, 26, 27},
    {Art::WAY_POLE, 12, 15},
    {Art::CAIRN, 25, 17},
    {T::BOULDER, 22, 39},
    {T::BOULDER, 4, 27},
    {T::ROCKS, 34, 27},
    {T::BOULDER, 14, 14},
    // the hermit's yard, and those whom he warned
    {T::WOODPILE, 20, 40},
    {T::BARREL, 13, 40},
    {T::BENCH, 17, 41},
    {T::GRAVE_CROSS, 31, 41},
    {T::GRAVE, 33, 41},
    {T::GRAVE_CROSS, 35, 41},
    {T::GRAVE_TALL, 32, 43},
    {T::GRAVE, 34, 43},
    {T::SIGNPOST, 26, 45},
    // the hall
    {Art::HORN_PILLAR, 19, 11},
    {Art::HORN_PILLAR, 24, 11},
    {Art::PILLAR, 28, 5},
    {Art::PILLAR, 31, 5},
    {Art::PILLAR, 28, 11},
    {Art::FALLEN_PILLAR, 30, 11},
    {Art::BROKEN_WALL, 23, 5},
    // what the dragon brought here
    {Art::HOARD, 35, 7},
    {Art::GOLD_HEAP, 43, 10},
    {Art::GOLD_HEAP, 33, 5},
    {Art::SKULL, 36, 11},
    {Art::RIBS, 4, 20},
    {Art::SCORCH, 31, 9},
    {Art::SCORCH, 26, 8},
    {Art::SCORCH, 41, 10},
    {Art::GOLD_SCATTER, 34, 8},
    {Art::GOLD_SCATTER, 40, 9},
    {Art::GOLD_SCATTER, 36, 8},
    {Art::GOLD_SCATTER, 43, 8},
};

}  // namespace

town::Land route3(Season season) {
    Country land("route3", PLAN, season, MOUNTAIN);
    for (const Thing& thing : THINGS) land.place(thing);
    land.site().house(
        {.x = 14, .y = 40, .roof = T::ROOF_THATCH, .facade = "[Wd W]", .dormers = {3}, .chimney = 4, .stone = true});
    land.site().cave(8, 10, "");
    land.boss(38, 9, "Dragon");
    return land.finish();
}

}  // namespace wild
