// Undergrowth that lets nobody through: bushes of many sizes that lean into each other, and young trees among them.
#include <string>

#include "town/terrain.h"

namespace town {
namespace {

using namespace paint;

Ramp leaves(const Look& look, Dice& dice) {
    const bool light = dice.chance(25);
    if (look.winter)
        return light ? Ramp{PINE[0], SNOW[0], SNOW[1], SNOW[2], SNOW[3]}
                     : Ramp{PINE[0], PINE[1], SNOW[0], SNOW[1], SNOW[3]};
    return light ? Ramp{PINE[0], GRASS[0], GRASS[1], GRASS[2], GRASS[3]}
                 : Ramp{PINE[0], PINE[0], PINE[1], PINE[2], PINE[3]};
}

bool is_deep(const Terrain& terrain, int x, int y) {
    for (int i = 0; i < 9; ++i)
        if (!terrain.at(x + i % 3 - 1, y + i / 3 - 1).thicket) return false;
    return true;
}

} // namespace

void paint_thickets(Canvas& land, const Terrain& terrain, const Look& look) {
    const auto each = [&](const auto& paint_at) {
        for (int y = 0; y < terrain.height(); ++y)
            for (int x = 0; x < terrain.width(); ++x)
                if (terrain.at(x, y).thicket) paint_at(x, y);
    };
    each([&](int x, int y) { land.ellipse(x * CELL - 1, y * CELL + 7, CELL + 5, 14, SHADE); });
    each([&](int x, int y) {
        const int spread = is_deep(terrain, x, y) ? 10 : 0;
        land.ellipse(x * CELL - spread, y * CELL - spread, CELL + 2 * spread, CELL + 2 * spread, PINE[0]);
    });
    each([&](int x, int y) {
        Dice dice("thicket " + std::to_string(x) + ' ' + std::to_string(y));
        const bool deep = is_deep(terrain, x, y);
        if (deep && dice.chance(35)) return; // its neighbours spread over it
        const int wide = deep ? dice.between(24, 40) : dice.between(19, 26), high = wide - dice.between(1, 5);
        const int sway = deep ? 6 : 2, left = x * CELL + (CELL - wide) / 2 + dice.between(-sway, sway),
                  top = (y + 1) * CELL - high + dice.between(-sway, sway);
        Canvas bush(wide + 2, high + 3);
        foliage(bush, 1, 1, wide, high, leaves(look, dice), dice);
        bush.outline(PINE[0]);
        land.draw(bush, left - 1, top - 1);
    });
}

} // namespace town
