#include "world/draw/popups.h"

#include <algorithm>

#include "world/draw/actors.h"

namespace qm {
namespace {

constexpr int PLATE_LIFT = 44; // over name and level, which would cover it
constexpr int STAFF_LIFT = 20; // and over a title

// It follows its player from tile to tile, but doesn't walk with him.
void draw_level_up(const FrameContext& frame, const Font& font, const Overheads::LevelUp& level_up) {
    const PlayerFigure* figure = frame.scene.crowd.find(level_up.player_id);
    const bool is_staff = figure && (figure->player->staff.is_gm || figure->player->staff.is_mod);
    const Point corner = tile_corner(frame, figure ? tile_of(*figure->player) : level_up.tile, {});
    const int half = frame.view.tile_size() / 2;
    const int lift = int((PLATE_LIFT + (is_staff ? STAFF_LIFT : 0)) * frame.view.zoom());
    const int middle = corner.y - (half + font.height() + 6 + lift);

    const double faded = frame.scene.overheads->age(level_up) / 1600.0ms;
    const int alpha = std::clamp(int(255 * (1 - faded)), 140, 255);
    frame.canvas.outlined_text(font, "LEVEL UP", {corner.x + half, middle - font.height() / 2}, {255, 255, 200, alpha},
                               Align::centre, 1);
}

} // namespace

void draw_popups(const FrameContext& frame, Fonts& fonts) {
    for (const auto& level_up : frame.scene.overheads->level_ups()) draw_level_up(frame, fonts.get(20), level_up);
}

} // namespace qm
