#include "air.h"

#include <algorithm>
#include <string>

#include "brushes.h"

namespace scenes {

namespace {

// The game draws clouds see-through; their rim is thinner still, so that they do not look cut out.
void thin(Canvas& canvas, int body, int rim) {
    const Canvas before = canvas;
    for (int y = 0; y < canvas.height(); ++y)
        for (int x = 0; x < canvas.width(); ++x) {
            if (before.get(x, y).a == 0) continue;
            const bool edge = !before.get(x - 1, y).a || !before.get(x + 1, y).a || !before.get(x, y - 1).a ||
                              !before.get(x, y + 1).a;
            canvas.set(x, y, with_alpha(before.get(x, y), static_cast<std::uint8_t>(edge ? rim : body)));
        }
}

// Seen from above, a cloud has no flat floor: small puffs hang below its heaps.
Canvas drifting_cloud(std::string_view name, int width, int height) {
    Dice dice(name);
    const int floor = height * 7 / 10, hanging = 4 + width / 24;
    std::vector<Ball> puffs;
    for (int i = 0; i < hanging; ++i) {
        const int along = (2 * i + 1) * 256 / (2 * hanging) - 128;
        const int size = std::max(3, height * (170 * 170 - along * along) / (170 * 170) / 4 + dice.between(-2, 2));
        puffs.push_back({width / 2 + along * (width - height) / 270, floor - size / 4, size * 3 / 2, size});
    }
    for (const Ball& puff : cumulus(name, width / 2, floor, width - height / 2, height * 7 / 10)) puffs.push_back(puff);

    Canvas canvas(width, height);
    cloud(canvas, puffs, height, {SNOW[1], SNOW[2], SNOW[3], SNOW[4]});
    thin(canvas, 200, 120);
    return canvas;
}

struct Puff {
    std::vector<Ball> balls;
    int body, rim;
};

// A puff leaves the chimney small and dense, swells, and breaks into shreds.
const Puff PUFFS[] = {
    {{{8, 9, 4, 4}, {5, 11, 3, 3}, {11, 11, 3, 3}}, 220, 160},
    {{{8, 7, 6, 5}, {4, 10, 4, 4}, {12, 9, 4, 4}, {8, 12, 5, 3}}, 190, 130},
    {{{7, 6, 6, 5}, {4, 10, 4, 4}, {12, 7, 4, 4}, {9, 12, 5, 4}, {13, 12, 3, 3}}, 140, 90},
    {{{4, 6, 4, 3}, {11, 4, 4, 3}, {7, 10, 4, 3}, {13, 11, 3, 3}, {3, 13, 3, 2}}, 90, 60},
};

}  // namespace

void write_clouds(const output::Place& folder) {
    constexpr Point SIZES[] = {{120, 44}, {92, 38}, {150, 52}, {84, 30}, {132, 40}, {104, 50}, {160, 46}};
    for (int i = 0; i < 7; ++i) {
        const std::string name = "cloud" + std::to_string(i + 1);
        write_png(folder / (name + ".png"), drifting_cloud(name, SIZES[i].x, SIZES[i].y).scaled(2));
    }
}

// Darker in winter, when it rises before white roofs.
void write_smoke(const output::Place& folder) {
    const std::pair<std::string, Tones> seasons[] = {{"smoke", {STONE[2], STONE[3], STONE[4]}},
                                                     {"smoke_winter", {STONE[1], STONE[2], STONE[3]}}};
    for (const auto& [name, tones] : seasons)
        for (int i = 0; i < 4; ++i) {
            Canvas canvas(16, 16);
            cloud(canvas, PUFFS[i].balls, 15, tones);
            thin(canvas, PUFFS[i].body, PUFFS[i].rim);
            write_png(folder / (name + std::to_string(i + 1) + ".png"), canvas.scaled(2));
        }
}

}  // namespace scenes
