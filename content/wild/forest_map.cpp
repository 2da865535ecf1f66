// The firefly forest: a path that winds past a pond to the oldest of all trees, and orcs where nobody looks.
#include "wild/plans.h"

namespace wild {
namespace {

using T = town::Art;

const Plan PLAN = paint::rows(R"(
xxPxxxxxxxxxxYxxxxDxxxPxxPf:::ffPxxPxxxxGxxPxxxxxxxPxxxD
xxxxxPxxGxxxxxxxxxxxxxxxxff:::fffxxxxxxxxxxxxxxGxxxxxxxx
xxxxxxxxxxxxPxxPxxYxxGxxxxf:::fffxxxxxxxxxYxxxxxxxxxPxxP
xGxxxYxxPFxxxxxFFFFxFxFFxFfd::fffxLxxxxDxxxxxxxxxDxxxxxx
xxxxxxFFxFFGxxxFFFFFFFFFFFff::ffexxxxxxxxxPxFDFxxxxxxPxx
PxxGxxxFFFFFxFFFFFFFFFFFFFnf:::fffxxLxxPxxFFFFFxxxPxxxxx
xxxxxFFFeFF..FFFFnFFFFFFFFFff:::ffxxxxxxxFFFFFFFxxxxxxxL
PxxDxFF.......FFFFFFFxxFxFFff:::fffPxxxxFFFFFFFFxDFFDxxx
xxxxFFF.......FFFxFFFxxxxxxxff:::fxxxxDxFdFFFFFFFFFxxxxx
xPFFFFF..,,,..FFFFFxxxxxxxfxff::::xxxxxFFFFFFFFFFFFFxLxx
xxxFFFF.......FFFFFFxxxfPfffffff:::PxxFFFFFFgFFFFFFFFxxx
xxxxFFFF.....FFFFFFFxfffffffffff:::ffFFFFFFFFFFFFFFFFxGx
xGxxFFFFF...FFFFFtFFFGfffffffffff:::fFFFFFFFFFFFFFFFFxxx
xxxxxFFFFFFxFFFFFFFFfffff.....fff:::ffFFFFFFFFFFeFxFxxxP
xxLxxxFFFFFxFFxFuFFfffef..........:::fFFFFFFFFFFFxxxxxxx
xxxxxFFFFFFFFxxFxFFdffff..........:::fFFFxxFFFFFdFxxxxxP
xxxDxFFFFdFFxxxFxxxFfff...........f::FFFFxxFFFFFFFxxPxxx
PxxxxFFFFFFxxxxxxxxxx,,,..........:::FFFFxxxxFFFFFxxxxxP
xxxLxxFFFFFxxPxxxxxx..,...........::.FFxxxxxxFdFFFxxxxxx
PxxxxFFFFFFxxxxxPxxF...,,,.......:::..FFFxxPFFFFtFxxxPxx
xxxLxxFGFFuFFGfxxxFFFFdff.....::::::.FFFFFxxxFFFFFxxxxxx
GxxxxxxFFFFFxxfxPFFFFF::::::::::::FFFFdFexxxxFFFFFFDxxxx
xxxfLxxFffff..ffxxFF:::::::::::ffFFFtFFFFxxxxFFnFFFxxxxG
xPxfxfffff...,,,.ffo::::FxxxxxxxxFxFFFFFFFxPFFFFFFFxPxxx
xxxf...fr~~~r~,,...:::FFxxxxxxxxxxxFxxFFFFFxFoFFnFFxxxxx
xx.....~~~l~~~~....:::fxxxxxxxxPxxxxxxxFnFFFFFFFFFFxLxxP
Px.....~~~~~~~~....::fFxxFoxGxxxxxxxxxxFFFFFFFFFdFFFxxxx
xxx...~l~~~~l~~~..f::fFFFFFFxxxxxPxxxxFDFFFFFFFFFFFxxGxx
Gxxxx.~~~~~~~l~~ff:::FFFFFFFFDxxxxxxPFFFFFFFFFFFnFDFxxxx
xxxxxf,.~r~~~~.,,f:::FFtFFFFFxxxLxxxxFFFFFFvvvvvFFFFFxxP
xxDxxff.........,f::FFFFFFFFFxxxxxxGFFFFFvvvvvvvFFFFFxxx
xxxxxffff........f:::FFFFFFFFFGxFFFFFFgFFFvvvvvvFFFFxxxx
xPxxxfffffff.....fF:::::FFFFFFFFFFFFFFFFFFFFFFFFdFFgxxxP
xxxxxxfffffffffxFFFF:::::::FFFFFFGFFFFFFFFFFdFFFFFxFxxxx
xGxxxxxxxxxxffxxFFFFFFg:::::FFgFFFFFFFFFFFFFxFFFFFxxxxxP
xxxxYxxxxxxxxfxFxxxxFFFFFF:::FFFFFFFFFoFFxFxxFxxxxxxxxxx
xxxxxxxxPxxxxxxFFFFFFFFFFFf:::FFFFFFFFxxFxxxxxxxxxxxxxxG
xxPxxPxxxxxxxxFFFFFFFFFFFFff::fFFFFFFFFFFFFFFxxxxxxxPxxx
xxxxxxxxxYxxYFFFFPFFFFFFFxff::fxFFFdFFFFFFtFFxxxPxxxxxxP
xxDxxxPxxxxxxFFFFFFFFFFxxxff::fxxFxxFFFFFFFxxxxxxxxxPxxx
xxxxxxxxxxLxxFdFdFFFdxxxxxf:::ffxxxFFxFFFuxxxxPxxPxxxxxx
xxxxxxxxxxxxxxFxFFFxxxxxxxf:::fxxxxxxxFFxxxxxxxxxxxxxxPx
xYxxxPxxxxxxxxxxxFFxxxxxffd:::ffxxxxxxxxxxxxxxxxxxYxxxxx
xxxxxxxxxYxxPxxxxxxxxxxPxxf:::fxxPxxDxxxxxPxxxxPxxxxxPxx
)");

const std::vector<Thing> THINGS{
    {Art::ROOT_ARCH, 25, 39},
    // the oldest tree
    {Art::ELDER_TREE, 24, 18},
    {Art::TOADSTOOL, 21, 16},
    {Art::GLOWCAPS, 24, 17},
    {Art::GLOWCAPS, 33, 18},
    {Art::SMALL_TOADSTOOLS, 23, 18},
    // the pond
    {Art::TALL_GLOWCAPS, 5, 24},
    {Art::TALL_GLOWCAPS, 16, 25},
    {Art::GLOWCAPS, 8, 30},
    {Art::GLOWCAPS, 14, 30},
    {T::LOG, 10, 31},
    // a ring that one should not step into
    {Art::SMALL_TOADSTOOLS, 8, 7},
    {Art::SMALL_TOADSTOOLS, 10, 6},
    {Art::SMALL_TOADSTOOLS, 12, 7},
    {Art::SMALL_TOADSTOOLS, 13, 9},
    {Art::SMALL_TOADSTOOLS, 7, 9},
    {Art::SMALL_TOADSTOOLS, 8, 11},
    {Art::SMALL_TOADSTOOLS, 10, 12},
    {Art::SMALL_TOADSTOOLS, 12, 11},
    {Art::TOADSTOOL, 4, 9},
    // the stones
    {Art::RUNE_STONE, 44, 8},
    {Art::STANDING_STONE, 40, 10},
    {Art::STANDING_STONE, 48, 11},
    {Art::LEANING_STONE, 43, 13},
    // the orcs
    {Art::HIDE_TENT, 40, 28},
    {Art::HIDE_TENT, 47, 28},
    {Art::TOTEM, 45, 26},
    {Art::STAKES, 39, 32},
    {Art::STAKES, 49, 32},
    {Art::WAR_DRUM, 47, 31},
    {T::LOG, 42, 31},
    // by the way
    {T::LOG, 31, 35},
    {T::STUMP, 24, 31},
    {T::FERN, 22, 34},
    {Art::DARK_FERN, 18, 34},
    {Art::DARK_FERN, 31, 31},
    {Art::DARK_FERN, 37, 20},
};

}  // namespace

town::Land forest(Season season) {
    Country land("forest", PLAN, season);
    for (const Thing& thing : THINGS) land.place(thing);
    land.campfire(45, 30);
    land.sources(OAK_LOG, {{24, 31}, {37, 34}, {17, 13}, {47, 19}});
    land.sources(HERB, {{22, 34}, {16, 31}, {39, 20}});
    land.sources(FISH, {{12, 24}, {9, 29}});
    land.fireflies({{4, 26},
                    {6, 22},
                    {8, 26},
                    {10, 23},
                    {11, 27},
                    {13, 30},
                    {14, 25},
                    {17, 28},
                    {17, 24},
                    {21, 18},
                    {34, 15},
                    {23, 20},
                    {33, 20},
                    {31, 26},
                    {27, 32},
                    {30, 38},
                    {26, 8},
                    {10, 9}});
    return land.finish();
}

}  // namespace wild
