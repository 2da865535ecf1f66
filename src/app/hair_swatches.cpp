#include "app/hair_swatches.h"
#include "engine/font.h"
#include "ui/widgets.h"

#include <algorithm>

namespace qm {
namespace {

constexpr int SIDE = 28, ACROSS = SIDE + 10, DOWN = SIDE + 8, COUNT = std::tuple_size_v<HairPalette>;

int per_row(int width) { return std::clamp((width + ACROSS - SIDE) / ACROSS, 1, 12); }

} // namespace

Rect place_of_hair_swatches(const Font& font, const Rect& room) {
    const int rows = (COUNT + per_row(room.w) - 1) / per_row(room.w);
    const int height = 2 * font.height() + rows * DOWN + 10;
    return {room.x, room.bottom() - height, room.w, height};
}

std::vector<Rect> draw_hair_swatches(Canvas& canvas, const Font& font, const Rect& block, const HairPalette& palette,
                                     int chosen, const Pointer& pointer) {
    canvas.text(font, "Hair Color", block.at(), front::LABEL);
    const int across = per_row(block.w), top = block.y + font.height() + 8;
    std::vector<Rect> places;
    for (int i = 0; i < COUNT; ++i) {
        const Rect swatch{block.x + i % across * ACROSS, top + i / across * DOWN, SIDE, SIDE};
        const Rgba calm = pointer.on(swatch) ? Rgba(180, 200, 235) : Rgba(120, 136, 166);
        canvas.fill_round(swatch, palette[std::size_t(i)].colour, 6);
        canvas.frame(swatch, i == chosen ? Rgba(248, 252, 255) : calm, i == chosen ? 2 : 1, 6);
        places.push_back(swatch);
    }
    canvas.text(font, "Selected: " + std::string(palette[std::size_t(chosen)].name),
                {block.x, block.bottom() - font.height()}, front::NOTE);
    return places;
}

} // namespace qm
