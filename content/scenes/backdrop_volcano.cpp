// At the foot of the burning mountain.
#include "backdrops.h"

#include <algorithm>
#include <array>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 104;
const Tones BASALT{NIGHT[0], NIGHT[1], STONE[0], STONE[1]}, GLOWING{NIGHT[0], NIGHT[1], ROOF[0], ROOF[0], ROOF[1]};

// A stream of lava that winds downhill and grows wider on its way.
void stream(Canvas& canvas, Point from, int bottom, int sway, int width) {
    for (int y = from.y; y < bottom; ++y) {
        const int run = y - from.y, long_way = bottom - from.y;
        const int x = from.x + sway * run / long_way + (drift(from.x, run, 13) - 128) * run / (long_way * 12);
        const int half = 1 + width * run / (2 * long_way);
        canvas.rect(x - half - 1, y, 2 * half + 3, 1, ROOF[2]);
        canvas.rect(x - half, y, 2 * half + 1, 1, ROOF[3]);
        canvas.rect(x - half / 2, y, half + 1, 1, GOLD[3]);
    }
}

// A crack in the ground that glows from below; it runs sideways more than down, as seen from afar.
void crack(Canvas& canvas, std::string_view name, Point from, int length, int side) {
    Dice dice(name);
    Point at = from;
    for (int run = 0; run < length;) {
        const int step = dice.between(5, 12);
        const Point next{at.x + side * step, at.y + dice.between(-2, 4)};
        const int thick = std::max(1, 4 * (length - run) / length);
        canvas.line(at + Point{0, -1}, next + Point{0, -1}, NIGHT[0], thick + 2);
        canvas.line(at, next, ROOF[2], thick + 1);
        canvas.line(at, next, run < length * 2 / 3 ? GOLD[2] : ROOF[3], std::max(1, thick - 1));
        if (dice.chance(40)) canvas.line(next, next + Point{side * dice.between(2, 7), dice.between(3, 6)}, ROOF[2]);
        at = next;
        run += step;
    }
}

}  // namespace

Canvas volcano() {
    Canvas canvas(WIDE, HIGH);
    sky(canvas, 0, {{NIGHT[1], 20}, {ROOF[0], 34}, {ROOF[1], 30}, {ROOF[2], 20}, {ROOF[3], 30}}, 14);
    // Ash is lit by the fire from below: the tones run the other way round.
    const Tones ash{ROOF[2], ROOF[1], ROOF[0], ROOF[0], NIGHT[1]};
    cloud(canvas, cumulus("ash", 238, 40, 420, 44), 40, ash);
    mountain(canvas, {{238, 34}, 160, 170, 0}, 124, {NIGHT[0], NIGHT[1], ROOF[0]}, {NIGHT[0], NIGHT[1], ROOF[0]});
    // The column of smoke hides the tip; what is left below it is the rim of the crater.
    canvas.ellipse(212, 50, 54, 14, NIGHT[0]);
    canvas.ellipse(214, 52, 50, 10, ROOF[3]);
    canvas.ellipse(222, 55, 34, 6, GOLD[3]);
    for (const auto& [floor, width, height] : {std::array{16, 210, 44}, {30, 130, 36}, {44, 84, 30}, {55, 50, 24}})
        cloud(canvas, cumulus("smoke" + std::to_string(floor), 238, floor, width, height), floor, ash);
    Dice dice("lava");
    stream(canvas, {230, 58}, 122, -34, 9);
    stream(canvas, {249, 58}, 122, 44, 8);

    canvas.rect(0, 119, WIDE, 24, ROOF[3]);
    canvas.rect(0, 119, WIDE, 1, GOLD[3]);
    for (int i = 0; i < 60; ++i) {
        const int y = dice.between(121, 136), length = dice.between(8, 30) * (y - 112) / 12;
        canvas.rect(dice.below(WIDE), y, length, 1 + (y > 129), i % 3 == 0 ? ROOF[1] : i % 3 == 1 ? GOLD[2] : GOLD[3]);
    }
    const std::vector<int> shore =
        skyline({{0, 130}, {70, 136}, {150, 134}, {238, 138}, {320, 134}, {420, 137}, {478, 131}}, WIDE);
    Canvas land(WIDE, HIGH);
    ground(land, {HORIZON, 126, 19, 0, {NIGHT[1], STONE[0], STONE[0], STONE[1], STONE[1]}});
    for (int x = 0; x < WIDE; ++x) {
        const int edge = shore[x] + (drift(4, x, 6) - 128) / 60;
        canvas.draw(land.part(x, edge, 1, HIGH - edge), x, edge);
        canvas.rect(x, edge - 1, 1, 1, NIGHT[0]);
        canvas.rect(x, edge, 1, 1, ROOF[2]);
    }
    slabs(canvas, HORIZON, 12, {NIGHT[0], NIGHT[1], STONE[0], STONE[1], STONE[2]});
    crack(canvas, "west", {20, 206}, 110, 1);
    crack(canvas, "east", {462, 214}, 120, -1);
    crack(canvas, "south", {180, 236}, 90, 1);
    crack(canvas, "middle", {300, 222}, 60, -1);
    crack(canvas, "corner", {20, 240}, 80, 1);
    stones(canvas, "cinders", HORIZON, 30, BASALT);
    boulder(canvas, {66, 180}, 60, 78, GLOWING);
    boulder(canvas, {28, 192}, 80, 128, GLOWING);
    boulder(canvas, {92, 194}, 42, 36, GLOWING);
    boulder(canvas, {420, 184}, 60, 66, GLOWING);
    boulder(canvas, {456, 196}, 80, 118, GLOWING);
    boulder(canvas, {394, 196}, 36, 28, GLOWING);
    return canvas;
}

}  // namespace scenes
