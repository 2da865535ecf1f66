// A hall under the mountain with a still lake and crystals that give light.
#include "backdrops.h"

#include <algorithm>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 104;

void crystal(Canvas& canvas, Point foot, int height, int lean, int width, const Ramp& ramp) {
    const Point top = foot + Point{lean, -height}, shoulder_left = top + Point{-width / 2, height / 5},
                shoulder_right = top + Point{width / 2, height / 4};
    const Point left = foot + Point{-width / 2, 0}, right = foot + Point{width / 2, 0},
                edge = top + Point{width / 8, height / 3}, toe = foot + Point{width / 8, 1};
    canvas.polygon({top, shoulder_right, right, left, shoulder_left}, ramp[2]);
    canvas.polygon({top, shoulder_left, left, toe, edge}, ramp[3]);
    canvas.polygon({top, shoulder_left, edge}, ramp[4]);
    canvas.line(edge, toe, ramp[4]);
}

void crystals(Canvas& canvas, Point foot, int size, const Ramp& ramp) {
    crystal(canvas, foot + Point{-size / 2, 0}, size * 7 / 10, -size / 4, size / 4, ramp);
    crystal(canvas, foot + Point{size / 2, 0}, size * 6 / 10, size / 4, size / 4, ramp);
    crystal(canvas, foot, size, size / 12, size / 3, ramp);
    crystal(canvas, foot + Point{-size / 4, 2}, size * 4 / 10, -size / 8, size / 5, ramp);
    crystal(canvas, foot + Point{size / 3, 2}, size * 3 / 10, size / 8, size / 5, ramp);
}

void glowcap(Canvas& canvas, Point foot, int height) {
    canvas.rect(foot.x - 1, foot.y - height, 3, height, SNOW[1]);
    canvas.rect(foot.x + 1, foot.y - height, 1, height, SNOW[0]);
    const int wide = height * 5 / 4 | 1, high = height / 2 + 1;
    canvas.ellipse(foot.x - wide / 2, foot.y - height - high + 2, wide, high, WATER[1]);
    canvas.ellipse(foot.x - wide / 2, foot.y - height - high + 2, wide - 2, high - 1, WATER[3]);
    canvas.rect(foot.x - wide / 4, foot.y - height - high + 3, 2, 1, WATER[4]);
}

}  // namespace

Canvas cave() {
    Canvas canvas(WIDE, HIGH);
    sky(canvas, 0, {{NIGHT[1], 40}, {NIGHT[2], 30}, {WATER[0], 20}, {WATER[1], 50}}, 14);
    cave_wall(canvas, skyline({{0, 70}, {110, 44}, {240, 30}, {360, 46}, {478, 76}}, WIDE), true, NIGHT[1], NIGHT[2],
              3);
    for (int x = 96; x < 400; x += 19)
        dripstone(canvas, {x, 26 + std::abs(x - 240) / 8}, 24 + drift(8, x, 11) / 6, 9, {NIGHT[0], NIGHT[1], NIGHT[2]},
                  true);
    cave_wall(canvas, skyline({{0, 84}, {90, 100}, {170, 109}, {310, 110}, {400, 98}, {478, 82}}, WIDE), false,
              NIGHT[1], NIGHT[2], 5);
    for (const Point at : {Point{150, 112}, Point{186, 113}, Point{304, 113}, Point{338, 112}})
        dripstone(canvas, at, 22 + at.x % 13, 11, {NIGHT[0], NIGHT[1], NIGHT[2], WATER[1]}, false);
    crystals(canvas, {214, 114}, 20, WATER);
    crystals(canvas, {272, 114}, 15, WATER);
    mirror(canvas, 114, 140);
    Dice dice("lake");
    for (int i = 0; i < 12; ++i) {
        const int x = dice.between(140, 330), y = dice.between(116, 132), length = dice.between(10, 30);
        canvas.rect(x, y, length, 1, i % 3 ? WATER[2] : WATER[3]);
    }

    ground(canvas, {HORIZON, 134, 41, 0, {STONE[0], STONE[1], STONE[1], STONE[2], STONE[2]}});
    slabs(canvas, HORIZON, 7, {NIGHT[1], STONE[0], STONE[1], STONE[2], STONE[3]});
    pool(canvas, {330, 232}, 74, 9);
    pool(canvas, {146, 240}, 52, 7);
    const Tones rock{NIGHT[0], NIGHT[1], STONE[0], STONE[1], STONE[2]}, pale{NIGHT[0], STONE[0], STONE[1], STONE[2]};
    for (const Point at : {Point{124, 137}, Point{352, 138}, Point{96, 140}, Point{386, 141}})
        boulder(canvas, at, 30, 15, rock);
    for (const Point root : {Point{62, 0}, Point{100, 0}, Point{392, 0}, Point{430, 0}, Point{134, 0}, Point{352, 0}})
        dripstone(canvas, root, 60 + std::abs(root.x - 239) / 3 + root.x % 17, 26, rock, true);
    stones(canvas, "cave floor", HORIZON, 20, pale);
    boulder(canvas, {60, 178}, 70, 74, rock);
    boulder(canvas, {24, 190}, 90, 120, rock);
    boulder(canvas, {422, 182}, 64, 66, rock);
    boulder(canvas, {460, 192}, 84, 112, rock);
    dripstone(canvas, {88, 186}, 74, 30, rock, false);
    dripstone(canvas, {404, 190}, 62, 28, rock, false);
    for (const Point at : {Point{250, 226}, Point{262, 233}, Point{96, 226}, Point{392, 240}, Point{238, 232}})
        glowcap(canvas, at, 8 + at.x % 7);
    crystals(canvas, {62, 208}, 46, WATER);
    crystals(canvas, {424, 212}, 40, NIGHT);
    return canvas;
}

}  // namespace scenes
