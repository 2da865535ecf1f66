// A ledge high above the clouds, where the road over the mountain runs.
#include "backdrops.h"

#include <cstdlib>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 104;
const Tones CLIFF{STONE[0], STONE[1], STONE[1], STONE[2], STONE[2], STONE[3]},
    PEBBLE{WOOD[0], WOOD[1], WOOD[3], WOOD[4]}, WHITE{SNOW[1], SNOW[2], SNOW[3], SNOW[4]},
    NEEDLES{PINE[0], PINE[1], PINE[2]};

// Travellers have tied coloured cloths to a rope between two poles.
void flags(Canvas& canvas, Point from, Point to) {
    canvas.line(from, {from.x, from.y + 52}, WOOD[1], 2);
    canvas.line(to, {to.x, to.y + 52}, WOOD[1], 2);
    const Colour colours[] = {ROOF[2], GOLD[3], SNOW[3], WATER[2], GRASS[2]};
    const int length = to.x - from.x;
    Point last = from;
    for (int i = 0; i <= length; i += 2) {
        const Point at{from.x + i,
                       from.y + (to.y - from.y) * i / length + 10 * i * (length - i) * 4 / (length * length)};
        canvas.line(last, at, WOOD[0]);
        last = at;
        if (i % 12 == 6)
            canvas.polygon({at, at + Point{7, 1}, at + Point{6, 9}, at + Point{-1, 7}}, colours[i / 12 % 5]);
    }
}

// Old snow in the hollows, away from the middle; its lower edge is dirty and lies in the shade.
void old_snow(Canvas& canvas) {
    const auto lies = [](int x, int y) {
        const int near = y - HORIZON, across = (x - WIDE / 2) * 220 / near + (drift(61, y * 3, 20) - 128) / 12,
                  away = 26000 / near;
        return drift(60, across, away, 60, 70) + std::abs(x - WIDE / 2) / 4 > 246;
    };
    for (int y = HORIZON + 36; y < HIGH; ++y)
        for (int x = 0; x < WIDE; ++x)
            if (lies(x, y))
                canvas.set(x, y, lies(x, y + 2) ? lies(x + 3, y + 5) && lies(x, y - 2) ? SNOW[3] : SNOW[2] : SNOW[0]);
}

}  // namespace

Canvas mountain_pass(const Look& look) {
    const bool winter = look.winter;
    Canvas canvas(WIDE, HIGH);
    if (winter) sky(canvas, 0, {{SNOW[0], 20}, {SNOW[1], 44}, {SNOW[2], 40}, {SNOW[3], 40}}, 12);
    else sky(canvas, 0, {{WATER[1], 18}, {WATER[2], 28}, {WATER[3], 26}, {ROSE[4], 24}, {SKIN[4], 40}}, 12);
    // On a clear day it is early, and the first sun is on the peaks.
    const Tones white = winter ? Tones{SNOW[1], SNOW[3], SNOW[4]} : Tones{SNOW[1], ROSE[4], SKIN[4]};
    for (const Peak& peak : {Peak{{126, 66}, 70, 70, winter ? 44 : 22}, Peak{{370, 58}, 80, 80, winter ? 50 : 26}})
        mountain(canvas, peak, 136, {SNOW[0], SNOW[1], SNOW[2]}, white);
    mountain(canvas, {{238, 22}, 130, 140, winter ? 86 : 52}, 140, {STONE[1], STONE[2], STONE[3]}, white);

    // The sea of clouds below the ledge.
    canvas.rect(0, 124, WIDE, 20, SNOW[3]);
    for (const int x : {30, 130, 224, 330, 440})
        cloud(canvas, cumulus("sea" + std::to_string(x), x, 136, 150, 24 + x % 12), 136, WHITE);

    const std::vector<int> lip =
        skyline({{0, 122}, {60, 130}, {120, 133}, {180, 136}, {250, 134}, {330, 137}, {400, 131}, {478, 124}}, WIDE);
    Canvas ledge(WIDE, HIGH);
    ground(ledge, look, {HORIZON, 120, 83, 0, {WOOD[1], WOOD[2], WOOD[2], WOOD[2], WOOD[3], WOOD[3]}});
    for (int x = 0; x < WIDE; ++x) {
        canvas.draw(ledge.part(x, lip[x], 1, HIGH - lip[x]), x, lip[x]);
        canvas.rect(x, lip[x], 1, 1, winter ? SNOW[4] : WOOD[4]);
    }
    if (!winter) {
        slabs(canvas, HORIZON, 21, {WOOD[0], WOOD[1], WOOD[2], WOOD[3], WOOD[4]});
        old_snow(canvas);
        // Hardy grass and the white stars of the mountains.
        scatter(canvas, "alpine", HORIZON, 70, {WOOD[1], WOOD[2], WOOD[3], SAND[2]}, {GOLD[3], SNOW[3], SNOW[4]});
    }
    const auto rock = [&](Point foot, int width, int height) {
        snowed(canvas, look, 2 + height / 24, [&](Canvas& stone) { boulder(stone, foot, width, height, CLIFF); });
    };
    for (const Point at : {Point{170, 138}, Point{290, 139}, Point{352, 139}, Point{116, 137}})
        rock(at, 16 + at.x % 9, 8 + at.x % 4);

    pine(canvas, {404, 146}, 66, NEEDLES, WHITE);
    pine(canvas, {452, 150}, 104, NEEDLES, WHITE);
    pine(canvas, {428, 160}, 88, NEEDLES, WHITE);
    snowed(canvas, look, 1, [](Canvas& scree) { stones(scree, "scree", HORIZON, 26, PEBBLE); });
    rock({64, 172}, 62, 112);
    rock({26, 180}, 76, 150);
    rock({90, 184}, 50, 50);
    rock({52, 192}, 54, 34);
    rock({440, 186}, 66, 38);
    rock({402, 190}, 30, 18);
    flags(canvas, {100, 84}, {392, 78});
    return canvas;
}

}  // namespace scenes
