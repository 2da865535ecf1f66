// A warm hollow in brown rock, where mushrooms grow as tall as trees and give light.
#include "backdrops.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 104;
const Tones ROCK{INK, WOOD[0], WOOD[0], WOOD[1], WOOD[2]};

// The cap shines from below, through its gills.
void great_toadstool(Canvas& canvas, Point foot, int height) {
    const int wide = height * 9 / 10, high = height * 4 / 10, thick = std::max(3, height / 8);
    const int left = foot.x - wide / 2, top = foot.y - height;
    limb(canvas, {foot.x, foot.y - height + high / 2}, thick * 3 / 4, foot, thick,
         {SNOW[0], SNOW[1], SNOW[1], SNOW[2], SNOW[3]});
    canvas.ellipse(foot.x - thick, foot.y - 2, thick * 2, 4, SNOW[0]);
    canvas.ellipse(left + wide / 12, top + high / 2, wide * 10 / 12, high / 2, VENOM[3]);
    canvas.ellipse(left + wide / 5, top + high * 2 / 3, wide * 3 / 5, high / 4, VENOM[4]);
    for (int y = top; y < top + high * 3 / 4; ++y)
        for (int x = left; x < left + wide; ++x) {
            const Ball cap{foot.x, top + high * 3 / 4, wide / 2, high * 3 / 4};
            if (const int light = light_on(cap, x, y); light != NOT_ON_BALL)
                canvas.set(x, y, PINE[std::clamp((light + 60) * 4 / 260, 0, 3)]);
        }
    for (const Point spot : {Point{-30, 46}, Point{-8, 20}, Point{16, 44}, Point{32, 58}, Point{-16, 62}})
        canvas.ellipse(foot.x + wide * spot.x / 100, top + high * spot.y / 100, 2 + wide / 16, 1 + wide / 22, VENOM[4]);
}

void vine(Canvas& canvas, std::string_view name, Point from, int length) {
    Dice dice(name);
    for (int i = 0; i < length; ++i) {
        const int x = from.x + (drift(from.x, i, 17) - 128) / 40;
        canvas.set(x, from.y + i, PINE[1]);
        if (i % 4) continue;
        const int side = dice.chance(50) ? -2 : 1;
        canvas.rect(x + side, from.y + i, 2, 2, GRASS[dice.between(1, 2)]);
    }
}

}  // namespace

Canvas grotto() {
    Canvas canvas(WIDE, HIGH);
    sky(canvas, 0, {{WOOD[0], 30}, {PINE[0], 30}, {PINE[1], 28}, {PINE[2], 40}}, 14);
    cave_wall(canvas, skyline({{0, 78}, {90, 40}, {200, 34}, {280, 28}, {380, 50}, {478, 70}}, WIDE), true, WOOD[0],
              WOOD[1], 23);
    cave_wall(canvas, skyline({{0, 80}, {90, 104}, {180, 112}, {300, 110}, {390, 102}, {478, 84}}, WIDE), false,
              WOOD[0], WOOD[1], 25);
    for (const auto& [x, height] : {std::pair{132, 34}, {166, 24}, {204, 42}, {262, 28}, {296, 46}, {338, 30}})
        great_toadstool(canvas, {x, 116}, height);
    mirror(canvas, 116, 136);
    ground(canvas, {HORIZON, 132, 47, 0, {WOOD[0], WOOD[1], WOOD[1], WOOD[2], WOOD[2]}});
    slabs(canvas, HORIZON, 15, {INK, WOOD[0], WOOD[1], WOOD[2], WOOD[3]});
    stones(canvas, "grotto floor", HORIZON, 22, {WOOD[0], WOOD[1], WOOD[2], WOOD[3]});
    for (const Point at : {Point{104, 138}, Point{372, 139}}) boulder(canvas, at, 34, 18, ROCK);
    for (const Point root : {Point{88, 0}, Point{120, 0}, Point{380, 0}, Point{408, 0}})
        dripstone(canvas, root, 40 + root.x % 23, 22, ROCK, true);
    boulder(canvas, {24, 186}, 96, 130, ROCK);
    boulder(canvas, {462, 190}, 90, 124, ROCK);
    for (const int x : {20, 36, 58, 150, 168, 318, 344, 430, 446, 462})
        vine(canvas, "vine" + std::to_string(x), {x, 0}, 48 + x * 7 % 41);
    great_toadstool(canvas, {76, 186}, 104);
    great_toadstool(canvas, {112, 192}, 34);
    great_toadstool(canvas, {414, 188}, 92);
    great_toadstool(canvas, {380, 194}, 28);
    return canvas;
}

}  // namespace scenes
