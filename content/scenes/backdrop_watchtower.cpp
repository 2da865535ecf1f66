// Late in the afternoon below the ruined watchtower, beside an orchard that nobody picks any more.
#include "backdrops.h"

#include <algorithm>
#include <cstdlib>

#include "brushes.h"

namespace scenes {

namespace {

constexpr int HORIZON = 108, SHORE = 122;
const Tones SUNLIT{STONE[0], STONE[1], STONE[2], STONE[3], STONE[4], SAND[4]};
const Tones BARK{WOOD[0], WOOD[1], WOOD[2], WOOD[3]};

// A round tower whose right side has fallen in.
void tower(Canvas& canvas, int middle, int foot, int height) {
    const auto top_at = [&](int x) {
        const int off = x - middle, crumbled = off > 2 ? off * 2 + drift(51, x, 5) / 24 : 0;
        return foot - height + crumbled + (std::abs(off) / 5 % 2 == 0 && !crumbled ? 0 : 5);
    };
    for (int y = foot - height; y < foot; ++y) {
        const int half = 21 + (y - foot + height) / 14 + (y - foot + height < 16 ? 3 : 0);
        const int course = y / 6;
        for (int x = middle - half; x <= middle + half; ++x) {
            if (y < top_at(x)) continue;
            const int around = (x - middle) * 100 / half, joint = (around * half / 60 + 200 + course % 2 * 5) % 11;
            const int stone = drift(52, (around + 200 + course % 2 * 9) / 18 * 40, course * 40, 40, 40) / 60;
            const int light = around < -64 ? 5 : around < -20 ? 4 : around < 24 ? 3 : around < 66 ? 2 : 1;
            canvas.set(x, y, SUNLIT[light - (y % 6 == 5 || joint == 0 || stone == 1)]);
        }
    }
    const auto opening = [&](int x, int y, int wide, int high) {
        canvas.ellipse(x, y, wide, wide, STONE[0]);
        canvas.rect(x, y + wide / 2, wide, high, STONE[0]);
    };
    opening(middle - 10, foot - height + 28, 5, 8);
    opening(middle + 4, foot - height + 48, 5, 8);
    opening(middle - 6, foot - 17, 12, 12);
}

void flag(Canvas& canvas, Point foot) {
    canvas.line(foot, foot + Point{0, -22}, WOOD[1]);
    canvas.polygon({foot + Point{1, -22}, foot + Point{15, -19}, foot + Point{11, -16}, foot + Point{14, -12},
                    foot + Point{1, -13}},
                   ROOF[2]);
    canvas.line(foot + Point{1, -22}, foot + Point{13, -19}, ROOF[3]);
}

// It has leaned away from the wind all its life.
void apple_tree(Canvas& canvas, const Look& look, std::string_view name, Point foot, int size) {
    const auto at = [&](int x, int y) { return foot + Point{x * size / 100, -y * size / 100}; };
    snowed(canvas, look, size > 50 ? 2 : 1, [&](Canvas& tree) {
        limb(tree, at(10, 50), size / 9, at(40, 74), size / 20 + 1, BARK);
        limb(tree, at(6, 46), size / 10, at(-26, 76), size / 20 + 1, BARK);
        limb(tree, at(1, 16), size / 8, at(10, 52), size / 10, BARK);
        trunk(tree, {foot.x, foot.y, foot.y - size / 4, size / 9, size / 40}, BARK);
    });
    std::vector<Ball> clumps;
    for (const Ball& ball : {Ball{8, 92, 40, 20},
                             {46, 78, 32, 18},
                             {-28, 80, 34, 20},
                             {30, 64, 26, 12},
                             {-8, 72, 28, 16},
                             {-38, 62, 20, 11}}) {
        const Point middle = at(ball.x, ball.y);
        clumps.push_back(
            {middle.x, middle.y, std::max(2, ball.across * size / 100), std::max(2, ball.down * size / 100)});
    }
    const Ramp& crown = look.leaves;
    leaves(canvas, name, clumps, size > 60 ? 4 : 2, {crown[0], crown[1], crown[2], crown[3], crown[4]});
    Dice dice(name);
    for (int i = 0; i < 16; ++i) {
        const Ball& clump = clumps[dice.below(static_cast<int>(clumps.size()))];
        const Point apple{clump.x + dice.between(-clump.across, clump.across) * 7 / 10,
                          clump.y + dice.between(-clump.down, clump.down) * 7 / 10};
        if (look.winter && i % 3) continue;  // a few stay for the birds
        const int width = 1 + size / 34;
        canvas.ellipse(apple.x, apple.y, width, width, ROOF[2]);
        if (width > 3) canvas.rect(apple.x + 1, apple.y + 1, 1, 1, ROOF[4]);
    }
}

void brook(Canvas& canvas, const Look& look) {
    canvas.rect(0, SHORE, WIDE, 12, WATER[2]);
    canvas.rect(0, SHORE, WIDE, 1, look.turf[1]);
    Dice dice("brook");
    for (int i = 0; i < 50; ++i) {
        const int y = dice.between(SHORE + 2, SHORE + 9), length = dice.between(8, 26);
        canvas.rect(dice.below(WIDE), y, length, 1, i % 3 ? WATER[3] : look.winter ? SKIN[4] : GOLD[4]);
    }
}

void bridge(Canvas& canvas, const Look& look, int middle) {
    for (int y = SHORE - 2; y < SHORE + 12; ++y) {
        const int half = 4 + (y - SHORE + 2) / 3;
        canvas.rect(middle - half, y, half * 2, 1, y % 3 ? WOOD[4] : WOOD[2]);
        canvas.set(middle - half, y, look.winter ? SNOW[3] : WOOD[1]), canvas.set(middle + half, y, WOOD[1]);
    }
}

}  // namespace

Canvas watchtower(const Look& look) {
    const bool winter = look.winter;
    Canvas canvas(WIDE, HIGH);
    if (winter) sky(canvas, 0, {{SNOW[0], 16}, {SNOW[1], 30}, {ROSE[4], 30}, {SKIN[4], 24}, {GOLD[4], 24}});
    else sky(canvas, 0, {{WATER[2], 18}, {WATER[3], 28}, {WATER[4], 28}, {GOLD[4], 50}});
    canvas.ellipse(52, 66, 28, 28, winter ? GOLD[4] : GOLD[3]);
    const Tones lit_below = winter ? Tones{SNOW[1], ROSE[4], SKIN[4]} : Tones{ROSE[4], SKIN[4], SNOW[4]};
    cloud(canvas, cumulus("late", 300, 56, 170, 22), 56, lit_below);
    cloud(canvas, cumulus("late east", 220, 80, 130, 12), 80, lit_below);

    below_line(canvas, skyline({{0, 90}, {120, 104}, {210, 94}, {290, 102}, {380, 88}, {478, 98}}, WIDE), HIGH,
               winter ? SNOW[1] : PINE[4]);
    below_line(canvas, skyline({{0, 100}, {150, 110}, {250, 104}, {330, 110}, {478, 100}}, WIDE), HIGH,
               winter ? SNOW[2] : GRASS[3]);
    for (int x = 204; x < 470; x += 7 + x % 6)
        pine(canvas, {x, 117 + x % 3}, 12 + x * 7 % 11, {PINE[0], PINE[1], PINE[2]},
             winter ? Tones{SNOW[1], SNOW[3]} : Tones{});
    brook(canvas, look);
    ground(canvas, look,
           {HORIZON,
            SHORE + 9,
            64,
            8,
            {GRASS[1], GRASS[2], GRASS[3], GRASS[3], GRASS[4]},
            {9, 40, 30, {look.earth[2], look.earth[3], look.earth[3]}}});
    bridge(canvas, look, 246);

    // The hill and its cliff.
    below_line(canvas, skyline({{0, 94}, {90, 92}, {150, 96}, {212, 128}, {216, 138}}, 214), 138, look.turf[3]);
    snowed(canvas, look, 2, [](Canvas& hill) { tower(hill, 146, 104, 86); });
    flag(canvas, {134, 22});
    snowed(canvas, look, 4, [](Canvas& cliff) {
        for (int x = 200; x >= -20; x -= 22)
            boulder(cliff, {x, 140}, 40, 36 - std::max(0, x - 120) / 4, {WOOD[1], WOOD[2], WOOD[2], WOOD[3], WOOD[4]});
    });
    // The low sun draws long shadows.
    for (const Point at : {Point{296, 140}, Point{336, 142}, Point{372, 138}}) {
        shade(canvas, {at.x + 34, at.y + 1, 38, 3}, look);
        apple_tree(canvas, look, "orchard" + std::to_string(at.x), at, 34);
    }
    shade(canvas, {466, 190, 72, 6}, look);
    apple_tree(canvas, look, "apple tree", {426, 188}, 84);
    verge(canvas, look, "orchard verge", 34, {GRASS[0], GRASS[1], GRASS[2], GRASS[3]}, {GOLD[3], SNOW[3], SNOW[4]});
    return canvas;
}

}  // namespace scenes
