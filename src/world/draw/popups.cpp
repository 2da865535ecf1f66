#include "world/draw/popups.h"

#include <algorithm>

#include "world/draw/actors.h"

namespace qm {
namespace {

constexpr int PLATE_LIFT = 44; // over name and level, which would cover it
constexpr int STAFF_LIFT = 20; // and over a title

// The upper middle of a line over the tile with this corner.
Point over_the_plate(const FrameContext& frame, const Font& font, Point corner, const PlayerFigure* figure) {
    const bool is_staff = figure && (figure->player->staff.is_gm || figure->player->staff.is_mod);
    const int half = frame.view.tile_size() / 2;
    const int lift = int((PLATE_LIFT + (is_staff ? STAFF_LIFT : 0)) * frame.view.zoom());
    return {corner.x + half, corner.y - (half + font.height() + 6 + lift) - font.height() / 2};
}

// It follows its player from tile to tile, but doesn't walk with him.
void draw_level_up(const FrameContext& frame, const Font& font, const Overheads::LevelUp& level_up) {
    const PlayerFigure* figure = frame.scene.crowd.find(level_up.player_id);
    const Point corner = tile_corner(frame, figure ? tile_of(*figure->player) : level_up.tile, {});
    const double faded = frame.scene.overheads.age(level_up) / 1600.0ms;
    const int alpha = std::clamp(int(255 * (1 - faded)), 140, 255);
    frame.canvas.outlined_text(font, "LEVEL UP", over_the_plate(frame, font, corner, figure), {255, 255, 200, alpha},
                               Align::centre, 1);
}

// A little smaller than the small letters of the menus.
const Font& popup_font(Fonts& fonts) {
    return fonts.get(std::max(10, fonts.get(12, "fonts/joystix_monospace.ttf").height() - 2));
}

void draw_popup(const FrameContext& frame, const Font& font, const Overheads::Popup& popup) {
    const PlayerFigure* figure = frame.scene.crowd.find(popup.player_id);
    if (!figure) return;
    const PointF offset = figure->walker.offset(frame.document().tile_size());
    const Point at = over_the_plate(frame, font, tile_corner(frame, tile_of(*figure->player), offset), figure);

    const double faded = std::chrono::duration<double>(frame.scene.now() - popup.born) / Overheads::POPUP_TIME;
    const int alpha = std::clamp(int(255 * (1 - faded)), 120, 255);
    const Rgb colour = popup.success ? Rgb{180, 235, 140} : Rgb{235, 120, 120};
    frame.canvas.outlined_text(font, popup.text, at, {colour, alpha}, Align::centre, 1);
}

} // namespace

void draw_popups(const FrameContext& frame) {
    const Overheads& overheads = frame.scene.overheads;
    for (const auto& level_up : overheads.level_ups()) draw_level_up(frame, frame.fonts.get(20), level_up);
    for (const auto& popup : overheads.popups()) draw_popup(frame, popup_font(frame.fonts), popup);
}

} // namespace qm
