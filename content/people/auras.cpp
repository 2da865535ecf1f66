// The glow some players wear: tongues of light that climb from the feet and close above the head.
#include "player.h"

#include <array>

#include "doll.h"

namespace people {

namespace {

using namespace paint;

// The game shows an aura doubled, so it is drawn pixel by pixel on a larger cell than the people are.
constexpr int FRAME = 64, FRAMES = 4;
constexpr Point FEET{32, 60};

// Growing, full and dying; the tips lean towards the body.
const Drawing TONGUES[] = {
    {"..2.", ".23.", "234.", "2342", ".22."},
    {"....2.", "...22.", "...23.", "..233.", ".2343.", "23443.", "234432", ".2342.", "..22.."},
    {".....2.", "....22.", "....23.", "...233.", "..2343.", "..2343.", ".23443.", "234443.", "2344432", "2344432",
     ".23432.", "..222.."},
    {"...2", "..2.", ".23.", ".22.", "2..."},
};

// How far out and how high a tongue is while it climbs one side, in even steps of time.
constexpr std::array<Point, 11> CLIMB{
    {{11, 0}, {13, 3}, {14, 7}, {15, 11}, {15, 15}, {14, 19}, {12, 23}, {10, 27}, {7, 31}, {4, 35}, {1, 38}}};

Canvas paint_aura(const Ramp& light, int frame) {
    Canvas cell(FRAME, FRAME);
    const auto ink = [&](char letter) {
        return with_alpha(light[letter - '0'], letter == '2' ? 130 : letter == '3' ? 180 : 230);
    };

    // A ring on the ground; its lowest row is where the feet are.
    for (int row = 0; row < 7; ++row) {
        constexpr int HALF[] = {9, 13, 15, 16, 15, 13, 9};
        const int inner = row == 0 || row == 6 ? -1 : HALF[row] - (row < 3 ? 3 : 5);
        for (int x = -HALF[row]; x < HALF[row]; ++x)
            if (std::max(x, -x - 1) > inner) cell.set(FEET.x + x, FEET.y - 6 + row, ink(row > 3 ? '4' : '2'));
    }

    // Each tongue takes the place of the one before it when the frames start again.
    constexpr int SPACING = 2, PARTS_OF_STEP = FRAMES;
    for (int place = 0; place + SPACING < static_cast<int>(CLIMB.size()); place += SPACING)
        for (const int side : {-1, 1}) {
            const int time = place * PARTS_OF_STEP + SPACING * frame + (side > 0 ? SPACING * 2 : 0);
            const int step = std::min<int>(time / PARTS_OF_STEP, CLIMB.size() - 2), part = time % PARTS_OF_STEP;
            const Point from = CLIMB[step], to = CLIMB[step + 1];
            const int out = from.x + (to.x - from.x) * part / PARTS_OF_STEP,
                      up = from.y + (to.y - from.y) * part / PARTS_OF_STEP;
            const Drawing& tongue = TONGUES[step == 0 ? 0 : step < 2 ? 1 : step < 6 ? 2 : step < 8 ? 1 : 3];
            const int width = static_cast<int>(tongue.back().size()), height = static_cast<int>(tongue.size());
            Canvas flame(width, height);
            flame.sketch(0, 0, tongue, ink);
            cell.draw(flame, FEET.x + side * out - (side > 0 ? (width + 1) / 2 : width / 2), FEET.y - up - height,
                      side > 0);
        }
    return cell;
}

}  // namespace

void write_auras(const output::Place& folder) {
    const std::pair<std::string_view, Ramp> LIGHTS[] = {
        {"aura_yellow.png", GOLD}, {"aura_red.png", ROOF}, {"aura_blue.png", WATER}, {"aura_white.png", SNOW}};
    for (const auto& [file, light] : LIGHTS) {
        Canvas sheet(FRAMES * FRAME, 2 * FRAME);
        for (int frame = 0; frame < FRAMES; ++frame)
            for (const int row : {0, 1}) sheet.draw(paint_aura(light, frame), frame * FRAME, row * FRAME);
        write_png(folder / file, sheet);
    }
}

}  // namespace people
