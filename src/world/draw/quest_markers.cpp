/*
 * Makes one glyph for the frame, a yellow "?" when the scene's quest sign is ready and an orange
 * "!" otherwise, and draws it centred over the plates in frame.quest_givers.
 */
#include "world/draw/quest_markers.h"

#include <algorithm>

#include "base/numbers.h"

namespace qm {

void draw_quest_markers(const FrameContext& frame) {
    constexpr int NPC_QUEST_MARKER_Y_LIFT = 6, EDGE = 1;
    const int tile_size = frame.view.tile_size();
    const Font& font = frame.fonts.get(std::clamp(static_cast<int>(round_even(0.46 * tile_size)), 12, 34));
    const bool ready = frame.scene.quest_sign == QuestSign::ready;
    const Image glyph =
        font.outlined_picture(ready ? "?" : "!", ready ? Rgb{255, 255, 0} : Rgb{255, 165, 0}, {0, 0, 0}, EDGE, false);
    // With tiles of 50 pixels this is the glyph's height - 1 + 3 + 6, so its picture ends 8 pixels
    // over the plate.
    const int above = glyph.height() - EDGE + std::max(2, tile_size * 6 / 100) + NPC_QUEST_MARKER_Y_LIFT;
    for (const Rect& plate : frame.quest_givers)
        frame.canvas.draw(glyph, {plate.centre().x - glyph.width() / 2, plate.y - above});
}

} // namespace qm
