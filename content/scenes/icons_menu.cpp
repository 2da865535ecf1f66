// The cursor, the buttons of the panels and the badges of the classes.
#include "icons.h"

#include "shapes.h"

namespace scenes {

using namespace paint;

namespace {

// A golden quill point with the end of its feather; it points at what is chosen.
const Shape CURSOR{"selection", WHOLE, {GOLD, SNOW, NIGHT}, R"(
......3.......
....334.......
..334443......
.3444443eee.e.
34444443eeeee.
4xxxxw43dddddd
23333332ddddd.
.2333332ddd.d.
..22333.......
....223.......
......2.......)"};

struct Cell {
    int column;
    Shape sketch;
};

const Cell PANELS[] = {
    {1, {"leaderboard", LEFT_HALF, {GOLD, WOOD, ROOF}, R"(
..44444
44.4@44
3..4@44
3..4@44
33.4444
.334444
...3444
....344
.....34
......3
.....33
...dddd
...cccc)"}},
    {2, {"codex", WHOLE, {ROSE, GOLD, SNOW}, R"(
.2333333333332
23333333333332
2333dd3dd33332
23d3dd3dd3d332
23dd33333dd332
2333ddddd33332
233ddddddd3332
233dd333dd3332
23333333333332
22222222222222
2xyyyyyyyyyyy1
2wxxxxxxxxxxx1
.1111111111111)"}},
    {3, {"chat", WHOLE, {SNOW, NIGHT, SNOW}, R"(
..4444444444..
.444444444443.
44444444444433
44444444444432
44cc44cc44cc32
44cc44cc44cc32
44444444444432
44444444444332
.444444443332.
..2344332222..
...3443.......
...343........
...33.........)"}},
    {5, {"shop", LEFT_HALF, {WOOD, GOLD, WOOD}, R"(
...3.33
...3443
....333
...dddd
....344
..34444
.3444cd
.344cde
3444cdd
3444cdd
34443cc
.344433
..33333)"}},
    {6, {"online", WHOLE, {WATER, GRASS, SKIN}, R"(
.........yyx..
..zzzy..yyyyx.
.zzzzyy.yyyxx.
.zzzzyy.yyyxx.
.zzzyyy..xxx..
..zyyy........
.......ddddcc.
..4443.cddddcc
.4444433ddddcc
44444433ddddcb
44444333cddccb
44444333ccccbb
33333322bbbbb.)"}},
    {7, {"quest", WHOLE, {SAND, ROOF, WOOD}, R"(
.3444444444443
33444444444433
2.34444444443.
..3444dd44443.
..3444dc44443.
..3444dc44443.
..3444dc44443.
..34444444443.
..3444dc44443.
..34444444443.
.334444444444.
34444444444443
23333333333332)"}},
};

const Shape BADGES[] = {
    {"lwarrior", LEFT_HALF, {STONE, ROOF, GOLD}, R"(
......d
.....dd
....ddd
...344y
..3444y
.34444y
.34444y
.yyyyyy
.3KKKKy
.3KKKKy
.34443y
.344K4K
..34K4K
...3333)"},
    {"lmage", LEFT_HALF, {NIGHT, GOLD, WATER}, R"(
......3
.....34
.....44
....344
....344
...344d
...34dd
..344dd
..3444d
..ccccd
.344444
3344444
.222222)"},
    {"lcleric", LEFT_HALF, {SNOW, GOLD, ROSE}, R"(
...4444
..444ee
.4444ed
.4444ed
44eeeed
44edddd
44ccddd
.4444ed
.4444ed
.3444ed
..344ed
..344cc
...3344
.....33)"},
    {"lthief", LEFT_HALF, {GRASS, GOLD, NIGHT}, R"(
....333
..33444
.334444
.344433
.3443KK
3443KKK
344KKKK
344KddK
344KKdK
344KKKK
.344KKK
.334422
3344444
2333333)"},
    {"lplayer", LEFT_HALF, {SKIN, WOOD, WATER}, R"(
...cccc
..cdddc
.cddccc
.cdc333
.cc3444
.c34444
.c34K44
..34K44
..34444
...3444
....333
..yzzz3
.yzzzzz
.yzzzyz)"},
};

}  // namespace

void write_menu_icons(const output::Place& menu) {
    write_png(menu / "selection.png", icon(CURSOR, 16).scaled(2));
    Canvas panels(128, 16);
    for (const Cell& cell : PANELS) panels.draw(icon(cell.sketch, 16), 16 * cell.column, 0);
    write_png(menu / "utility_icons.png", panels);
    for (const Shape& badge : BADGES) write_png(menu / (std::string(badge.name) + ".png"), icon(badge, 16).scaled(2));
}

}  // namespace scenes
