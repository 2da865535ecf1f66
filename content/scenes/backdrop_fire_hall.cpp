// The last hall below the mountain, where a flame has burned since nobody knows when.
#include "backdrops.h"

#include <algorithm>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 104, SHORE = 117;

// Black glass that has grown around a vein of fire.
void spire(Canvas& canvas, Point foot, int height) {
    const int half = height / 7;
    const Point top = foot + Point{height / 12, -height}, edge = foot + Point{half / 3, 0};
    canvas.polygon({top, foot + Point{half, 0}, foot + Point{-half, 0}}, NIGHT[1]);
    canvas.polygon({top, edge, foot + Point{-half, 0}}, NIGHT[2]);
    canvas.line(top, foot + Point{-half, 0}, NIGHT[3]);
    const auto vein = [&](int part) {  // of seven, from the top
        return Point{top.x + (foot.x - top.x) * part / 7 + (part % 2 ? -half : half) * part / 28,
                     top.y + height * part / 7};
    };
    for (int part = 1; part < 6; ++part)
        canvas.line(vein(part), vein(part + 1), part < 3 ? ROOF[2] : part < 5 ? ROOF[3] : GOLD[2], 1 + height / 90);
}

// Lava pours out of a hole in the wall.
void lava_fall(Canvas& canvas, Point spout) {
    canvas.ellipse(spout.x - 9, spout.y - 5, 18, 11, NIGHT[0]);
    for (int y = spout.y; y < SHORE; ++y) {
        const int half = 5 + (y - spout.y) / 7 - (y == spout.y);
        for (int x = -half; x <= half; ++x) {
            const int heat = drift(spout.x, x + 20, y, 3, 26);
            canvas.set(spout.x + x, y,
                       x == -half || x == half ? ROOF[2]
                       : heat > 150            ? GOLD[3]
                       : heat > 90             ? GOLD[2]
                                               : ROOF[3]);
        }
    }
}

// It burns on an altar of black stone, three steps high.
void flame(Canvas& canvas, Point foot) {
    for (int step = 0; step < 3; ++step) {
        canvas.rect(foot.x - 30 + step * 7, foot.y - 5 - step * 5, 60 - step * 14, 5, NIGHT[1 + step / 2]);
        canvas.rect(foot.x - 30 + step * 7, foot.y - 5 - step * 5, 60 - step * 14, 1, NIGHT[3]);
    }
    const Point fire = foot + Point{0, -15};
    const std::pair<int, Colour> layers[] = {
        {100, ROOF[2]}, {80, ROOF[3]}, {58, GOLD[2]}, {38, GOLD[3]}, {20, GOLD[4]}};
    for (const auto& [size, colour] : layers)
        for (const Point& tongue : {Point{-9, 26}, Point{0, 46}, Point{9, 30}}) {
            const int half = 8 * size / 100 + 1, high = tongue.y * size / 100;
            const int x = fire.x + tongue.x * size / 100;
            canvas.polygon({{x - half, fire.y - high / 4},
                            {x + tongue.x / 4, fire.y - high},
                            {x + half, fire.y - high / 4},
                            {x + half / 2, fire.y},
                            {x - half / 2, fire.y}},
                           colour);
        }
}

}  // namespace

Canvas fire_hall() {
    Canvas canvas(WIDE, HIGH);
    sky(canvas, 0, {{INK, 30}, {NIGHT[1], 26}, {ROOF[0], 34}, {ROOF[1], 40}}, 14);
    cave_wall(canvas, skyline({{0, 84}, {100, 50}, {200, 30}, {290, 30}, {390, 54}, {478, 80}}, WIDE), true, NIGHT[1],
              NIGHT[2], 33);
    cave_wall(canvas, skyline({{0, 70}, {90, 84}, {160, 92}, {238, 106}, {320, 92}, {400, 82}, {478, 70}}, WIDE), false,
              NIGHT[1], NIGHT[2], 35);
    lava_fall(canvas, {142, 98});
    lava_fall(canvas, {336, 98});
    canvas.rect(0, SHORE, WIDE, 20, ROOF[3]);
    canvas.rect(0, SHORE, WIDE, 1, GOLD[3]);
    Dice dice("fire lake");
    for (int i = 0; i < 60; ++i) {
        const int y = dice.between(SHORE + 2, 134), length = dice.between(8, 30) * (y - 110) / 12;
        canvas.rect(dice.below(WIDE), y, length, 1 + (y > 128), i % 3 == 0 ? ROOF[1] : i % 3 == 1 ? GOLD[2] : GOLD[3]);
    }
    flame(canvas, {238, 126});
    ground(canvas, {HORIZON, 132, 71, 0, {NIGHT[1], STONE[0], STONE[0], STONE[1], STONE[1]}});
    canvas.rect(0, 131, WIDE, 1, ROOF[2]);
    slabs(canvas, HORIZON, 27, {NIGHT[0], NIGHT[1], STONE[0], STONE[1], STONE[2]});
    stones(canvas, "fire hall floor", HORIZON, 24, {NIGHT[0], NIGHT[1], STONE[0], STONE[1]});
    for (const auto& [foot, height] : {std::pair{Point{112, 140}, 50},
                                       {Point{366, 140}, 54},
                                       {Point{92, 160}, 96},
                                       {Point{392, 162}, 88},
                                       {Point{30, 190}, 168},
                                       {Point{66, 196}, 70},
                                       {Point{448, 192}, 170},
                                       {Point{416, 198}, 64}})
        spire(canvas, foot, height);
    return canvas;
}

}  // namespace scenes
