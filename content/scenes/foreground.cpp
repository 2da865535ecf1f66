#include "foreground.h"

#include <algorithm>

#include "backdrops.h"
#include "brushes.h"

namespace scenes {
namespace {

constexpr Colour BLACK = rgb(0x000000);

// Each ramp, and where its shade goes on below its darkest step.
struct Descent {
    Ramp ramp;
    Colour beyond;
};
constexpr Descent DESCENTS[] = {
    {NIGHT, BLACK},  {GRASS, PINE[0]},  {PINE, INK},      {WOOD, INK},      {SAND, WOOD[0]},
    {STONE, INK},    {WATER, NIGHT[1]}, {ROOF, INK},      {GOLD, WOOD[0]},  {SKIN, WOOD[0]},
    {SNOW, STONE[1]}, {ROSE, NIGHT[1]}, {VENOM, PINE[0]}, {GREY, STONE[0]},
};

// How much of the light is left in a row, in percent.
constexpr Point LIGHT[] = {{190, 100}, {204, 62}, {216, 46}, {244, 36}, {256, 22}, {HIGH - 1, 0}};

Colour darker(Colour colour) {
    for (const auto& [ramp, beyond] : DESCENTS) {
        const auto step = std::find(ramp.begin(), ramp.end(), colour);
        if (step != ramp.end()) return step == ramp.begin() ? beyond : step[-1];
    }
    return colour == BLACK ? BLACK : INK;
}

int brightness(Colour colour) { return 3 * colour.r + 6 * colour.g + colour.b; }

int light_in(int row) {
    if (row <= LIGHT[0].x) return 100;
    for (std::size_t i = 1; i < std::size(LIGHT); ++i) {
        const Point from = LIGHT[i - 1], to = LIGHT[i];
        if (row <= to.x) return from.y + (to.y - from.y) * (row - from.x) / (to.x - from.x);
    }
    return 0;
}

// The step of its own ramp that comes nearest. `readiness`, in percent, is how far towards the next step is far enough.
Colour in_light(Colour colour, int light, int readiness) {
    const int wanted = brightness(colour) * light / 100;
    while (colour != BLACK) {
        const int here = brightness(colour), next = brightness(darker(colour));
        if ((here - wanted) * 100 < (here - next) * readiness) break;
        colour = darker(colour);
    }
    return colour;
}

}  // namespace

Canvas with_shaded_foreground(Canvas backdrop) {
    // Where one step gives way to the next they are dithered, as the bands of a sky are.
    constexpr int READINESS[2][2] = {{38, 54}, {62, 46}};
    for (int y = LIGHT[0].x - 16; y < HIGH; ++y)
        for (int x = 0; x < WIDE; ++x) {
            // It is the shade of trees behind the onlooker: its edge wanders, and reaches further at the sides.
            const int wander = (drift(7, x, y, 46, 9) - 128) / 22 + std::abs(x - WIDE / 2) / 30;
            const int row = y + wander * std::min(HIGH - 1 - y, 24) / 24;
            backdrop.set(x, y, in_light(backdrop.get(x, y), light_in(row), READINESS[y & 1][x & 1]));
        }
    return backdrop;
}

}  // namespace scenes
