/*
 * Puts monsters and bosses on the canvas from the ground up: first a shadow at the feet, then the
 * picture, and for a monster that has just jumped out a ring on top. A boss hangs from the lower
 * edge of its tile by standing_on(), while a monster is placed around centre_of(), which follows
 * its spot between tiles. Nothing is kept between calls: sizes come from the view, and the ring's
 * age from the scene's clock.
 */
#include "world/draw/monsters.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "world/draw/shadows.h"
#include "world/monsters/encounters.h"

namespace qm {
namespace {

// Of a tile.
constexpr double FOOT_LINE = 0.06, SUNK = 0.14, HOP = 0.085;
constexpr double BOSS_SIDE = 2, UNKNOWN_BOSS_SIDE = 0.9;

int rounded(double pixels) { return static_cast<int>(round_even(pixels)); }

void draw_ring(const FrameContext& frame, const MapMonster& monster, Point centre) {
    const Milliseconds left = monster.startles_until().time_since_epoch() - Milliseconds(frame.scene.now_ms);
    if (left <= 0ms) return;
    const double share = std::min(1.0, left / MapMonster::STARTLE);
    const int radius = std::max(10, rounded(frame.view.tile_size() * (0.48 + 0.42 * (1 - share))));
    const auto alpha = static_cast<std::uint8_t>(std::max(40.0, 170 * share));
    frame.canvas.ellipse({centre.x - radius, centre.y - radius, 2 * radius, 2 * radius}, {255, 240, 180, alpha},
                         static_cast<float>(std::max(1, radius / 5)));
}

// With its foot in the middle of the tile's lower edge.
Rect standing_on(const FrameContext& frame, Tile tile, Size size) {
    const Rect ground = frame.view.tile(static_cast<int>(tile.x), static_cast<int>(tile.y));
    return {ground.x + ground.w / 2 - size.w / 2, ground.bottom() - rounded(2 * frame.view.zoom()) - size.h, size.w,
            size.h};
}

void draw_boss(const FrameContext& frame, const Boss& boss) {
    const int tile_size = frame.view.tile_size();
    const Image& picture = boss.picture;
    if (!picture) {
        const int side = static_cast<int>(UNKNOWN_BOSS_SIDE * tile_size);
        const Rect square = standing_on(frame, boss.tile, {side, side});
        frame.canvas.fill(square, {150, 50, 200, 200});
        frame.canvas.text_in(frame.fonts.get(std::max(12, tile_size * 22 / 100)), "BOSS", square, {255, 255, 255});
        return;
    }
    // The longer side becomes two tiles, and the other keeps the proportion: with tiles of 64
    // pixels a picture of 256 x 192 is scaled by 0.5 to 128 x 96.
    const double scale = BOSS_SIDE * tile_size / std::max(picture.width(), picture.height());
    const Rect area =
        standing_on(frame, boss.tile,
                    {std::max(1, rounded(picture.width() * scale)), std::max(1, rounded(picture.height() * scale))});
    // The feet are at the lowest visible row, not at the picture's edge, so empty rows below a
    // boss don't part it from its shadow.
    const Point feet{picture.width() / 2, picture.visible().bottom()};
    draw_ground_shadow(frame.canvas, picture, feet, {area.x + area.w / 2, area.y + rounded(feet.y * scale)}, scale);
    frame.canvas.draw(picture, area, {.smooth = scale < 1});
}

} // namespace

Point centre_of(const FrameContext& frame, const MapMonster& monster) {
    const double size = frame.document().tile_size();
    const MapSpot spot = monster.spot();
    return frame.view.to_screen(
        PointF{static_cast<float>((spot.x + 0.5) * size), static_cast<float>((spot.y + 0.5) * size)});
}

void draw_monster(const FrameContext& frame, const MapMonster& monster) {
    const double zoom = frame.view.zoom(), tile_size = frame.view.tile_size();
    const Direction facing = monster.shown_facing();
    const Image& picture = monster.sheet().frame(facing, monster.step());
    const Point feet = monster.sheet().feet(facing), centre = centre_of(frame, monster);

    const int side = rounded(MonsterSheet::SIDE * zoom);
    // Both parts are cut to whole pixels before they are added: a tile of 64 gives 3 + 8 = 11,
    // where their sum would give 12.
    const int bottom = centre.y + static_cast<int>(FOOT_LINE * tile_size) + static_cast<int>(SUNK * tile_size);
    Rect square{centre.x - side / 2, bottom - side, side, side};
    draw_ground_shadow(frame.canvas, picture, feet,
                       {square.x + rounded(feet.x * zoom), square.y + rounded(feet.y * zoom)}, zoom);
    // The hop comes after the shadow, which therefore stays on the ground while the monster is in
    // the air.
    square.y -= rounded(monster.hop() * std::max(1, rounded(HOP * tile_size)));
    frame.canvas.draw(picture, square);
    draw_ring(frame, monster, centre);
}

// Needs a scene whose encounters are set, for the pointer is null by default and is followed here
// without a test.
void draw_bosses(const FrameContext& frame) {
    for (const Boss* boss : frame.scene.encounters->bosses()) draw_boss(frame, *boss);
}

} // namespace qm
