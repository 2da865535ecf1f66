// The icons of the places where things are worn, and those of the spells.
#include "icons.h"

#include "shapes.h"

namespace scenes {

using namespace paint;

namespace {

struct Slot {
    std::string_view name, shape;
};

const Slot SLOTS[] = {
    {"weapon", "sword"},    {"offhand", "shield"},     {"helmet", "helm"},  {"chest", "cuirass"},
    {"gloves", "gloves"},   {"legs", "trousers"},      {"boots", "boots"},  {"lantern", "lantern"},
    {"accessory1", "ring"}, {"accessory2", "pendant"}, {"staff", "staff"},  {"crafting", "hammer"},
    {"potion", "flask"},
};

const Shape SPELLS[] = {
    {"healinglight", LEFT_HALF, {GOLD, SNOW, ROOF}, R"(
........4
........4
..3.....4
..34....3
...34..23
....3.344
.....3444
.....444@
34.3444@@
4443444@@
.....444@
.....3444
....3.344
...34..23
..34....3
..3.....4
........4
........4)"},
    {"purify", LEFT_HALF, {ROSE, SNOW, PINE}, R"(
........4
.......44
......344
......344
..4...344
..44..344
..344.344
..3443344
4.3444334
44.344433
344334443
3444334y4
.344433yy
..3344433
....33333
..yyyyyyy
.xyyyyyyy
...xxxxyy)"},
};

}  // namespace

void write_gear_icons(const output::Place& menu) {
    for (const Slot& slot : SLOTS) write_png(menu / (std::string(slot.name) + ".png"), icon(shape(slot.shape), 20));
    for (const Shape& sketch : SPELLS)
        write_png(menu / "spellicons" / (std::string(sketch.name) + ".png"), icon(sketch, 20));
}

}  // namespace scenes
