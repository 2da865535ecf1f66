// What is worn on the body, and what hangs on it.
#include "shapes.h"

namespace scenes {

using namespace paint;

namespace {

const Shape SHAPES[] = {
    {"helm", LEFT_HALF, {STONE, GOLD, ROOF}, R"(
.......zy
......yyx
.....344y
...34444d
..344433d
.3444333d
.3443333d
.3443333d
.3443333d
.ddddddcd
.3KKKKKcd
.3KKKKKcd
.3433333d
.3443333d
.3443K3Kd
..344K3K3
..3344333
....33333)"},
    {"cuirass", LEFT_HALF, {STONE, GOLD, WOOD}, R"(
...444...
.344443..
34444433d
344444333
3d4443333
333444333
.33344333
...344433
...344433
...334443
...333444
...333333
...xxxxdd
...wwwwdc
..3443333
..3433333
..333.333)"},
    {"gloves", WHOLE, {WOOD, GOLD, WOOD}, R"(
......33.33.......
.....34343433.....
.....343434343....
.....343434343....
.33..343434343....
.343.344444443....
..343344444443....
..334444444433....
...34444444433....
....3444444332....
.....344444332....
.....233333322....
....cdddddddcb....
....cdddddddcb....
...cdddddddddcb...
...bccccccccccb...)"},
    {"trousers", LEFT_HALF, {WATER, GOLD, WATER}, R"(
..ccccccd
..bbbbbbc
..3344333
..3443333
..3443332
..3443332
..344333.
..344333.
..344333.
..334333.
..334333.
..334332.
..333332.
..333322.
..333322.
..222222.)"},
    {"boots", WHOLE, {WOOD, GOLD, WOOD}, R"(
......cddddddb....
......34444332....
.......3443322....
.......3443322....
.......3443322....
.......3443322....
.......3443322....
......34433322....
....3344433322....
..334444443322....
.3444444433322....
344443333333322...
344333333333222...
222222222222222...
11111111..11111...)"},
    {"lantern", LEFT_HALF, {GOLD, WOOD, STONE}, R"(
......yyy
.....y...
.....y...
.....yyyy
...yyxxxx
..xxxxxxx
...x23333
...x23344
...x23444
...x2344@
...x234@@
...x234@@
...x23444
...x22333
..xxxxxxx
..wxxxxxx
...wwwwww)"},
    {"ring", LEFT_HALF, {WATER, GOLD, WOOD}, R"(
......344
.....3444
....33444
....23333
.....2233
....cc222
..ddddccc
.dddcc...
.ddc.....
ddc......
ddc......
ddc......
dcc......
.dcc.....
.ccccb...
..cccbbbb
....bbbbb)"},
    {"pendant", LEFT_HALF, {ROSE, GOLD, WOOD}, R"(
dd.......
.dc......
.dc......
..dc.....
..dc.....
...dc....
....dc...
.....dccc
....dddcc
...dd3333
..dd34444
..dc34433
..dc34333
..dd33333
...dd3332
....ddccc
......ddc)"},
};

}  // namespace

std::span<const Shape> worn_shapes() { return SHAPES; }

}  // namespace scenes
