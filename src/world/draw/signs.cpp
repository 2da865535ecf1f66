/*
 * Draws a column of animated signs at the top of the tile of each visible player who has one of
 * the listed statuses. The anchor follows the walking player, and the scene's clock picks the
 * picture, so signs from the same sheet run in step.
 */
#include "world/draw/signs.h"

#include <algorithm>

#include "world/draw/actors.h"
#include "world/draw/ambient_art.h"

namespace qm {
namespace {

constexpr std::string_view SHOWN_ON_THE_MAP[] = {"blind", "poison"};
constexpr int BELOW_THE_TILES_TOP = 3, GAP = 2; // pixels

// `row` counts the signs that stand above it.
void draw_sign(const FrameContext& frame, const EffectSheet& sign, PointF anchor, int row) {
    // Whole milliseconds, 41 at 24 pictures a second, and at least 1 because it is a divisor.
    const int frame_ms = std::max(1, 1000 / (sign.fps > 0 ? sign.fps : 24));
    const Image& picture = sign.frames[std::size_t(frame.scene.now_ms / frame_ms) % sign.frames.size()];
    const auto scaled = [&sign](int side) { return int(std::max(1.0, side * sign.scale)); };
    const Size size{scaled(picture.width()), scaled(picture.height())};
    // Offset and row are in pixels of the map and grow with the zoom: a sign 16 high puts the next
    // one 18 lower.
    const Point middle =
        frame.view.to_screen(anchor + PointF{float(sign.offset.x), float(sign.offset.y + row * (size.h + GAP))});
    frame.canvas.draw(picture, centred(frame.view.enlarged(size), middle), {.blend = sign.blend});
}

} // namespace

void draw_status_signs(const FrameContext& frame) {
    const int tile = frame.document().tile_size();
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        if (!is_seen(frame.scene, figure)) continue;
        const Player& player = *figure.player;
        const PointF anchor = middle_of(tile_of(player), figure.walker.offset(tile), tile) +
                              PointF{0, float(BELOW_THE_TILES_TOP - tile / 2)};
        int row = 0;
        for (const std::string_view status : SHOWN_ON_THE_MAP) {
            if (!player.has_status(status)) continue;
            if (const EffectSheetPtr& sign = frame.art.sign(status)) draw_sign(frame, *sign, anchor, row);
            // Counted even if the sheet isn't there, so a sign keeps its place whether or not the
            // one above it can be drawn.
            ++row;
        }
    }
}

} // namespace qm
