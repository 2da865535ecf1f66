#include "figures/monster_sheet.h"

#include <algorithm>
#include <optional>

#include "base/text.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"
#include "figures/actor_sheet.h"

namespace qm {
namespace {

constexpr Size SQUARE{MonsterSheet::SIDE, MonsterSheet::SIDE};
constexpr std::int64_t SMALLEST_CELL = 24, DIRECTIONS = 4;

// The size of a sheet's cells; nothing when the picture is no sheet.
std::optional<Size> cell_of(Size picture, const json::object& definition) {
    const std::string mode = lower(trim(text_or(definition, "world_sprite_mode", "")));
    if (mode == "single") return std::nullopt;
    const bool forced = mode == "sheet" || mode == "animated" || mode == "walk_sheet";
    const std::int64_t columns =
        std::max<std::int64_t>(1, int_or(definition, "world_sheet_cols", MonsterSheet::FRAMES));
    for (const std::int64_t rows : {int_or(definition, "world_sheet_rows", 0), DIRECTIONS, 2 * DIRECTIONS}) {
        if (rows < DIRECTIONS || picture.w % columns != 0 || picture.h % rows != 0) continue;
        const Size cell{static_cast<int>(picture.w / columns), static_cast<int>(picture.h / rows)};
        const bool usual = std::abs(cell.w - cell.h) <= 2 && columns >= MonsterSheet::FRAMES;
        if (cell.w >= SMALLEST_CELL && cell.h >= SMALLEST_CELL && (forced || usual)) return cell;
    }
    return std::nullopt;
}

Direction painted_facing(const json::object& definition) {
    for (const char* key : {"world_source_facing", "source_facing", "overworld_facing"}) {
        const std::int64_t facing = int_or(definition, key, 0);
        if (facing != 0) return facing == static_cast<int>(Direction::right) ? Direction::right : Direction::left;
    }
    return Direction::left;
}

Image in_square(const Image& picture) {
    if (picture) return picture.size() == SQUARE ? picture : scaled(picture, SQUARE);
    SoftwareCanvas red(SQUARE);
    red.clear({180, 60, 60, 210});
    return red.take();
}

} // namespace

MonsterSheet::MonsterSheet(const Image& picture, const json::object& definition) : portrait_(picture) {
    if (const auto cell = cell_of(picture.size(), definition)) {
        walks_ = true;
        portrait_ = picture.part({0, 0, cell->w, cell->h});
        const int last = picture.width() / cell->w - 1;
        for (int row = 0; row < DIRECTIONS; ++row) {
            for (int step = 0; step < FRAMES; ++step) {
                frames_[row][step] =
                    in_square(picture.part({std::min(step, last) * cell->w, row * cell->h, cell->w, cell->h}));
            }
        }
    } else {
        const Image whole = in_square(picture);
        for (auto& row : frames_) row.fill(whole);
        const Direction other = painted_facing(definition) == Direction::left ? Direction::right : Direction::left;
        frames_[static_cast<std::size_t>(other)].fill(flipped(whole, true));
    }
    for (std::size_t row = 0; row < frames_.size(); ++row) feet_[row] = feet_of(frames_[row], SIDE);
}

const Image& MonsterSheet::frame(Direction facing, int step) const {
    return frames_[static_cast<std::size_t>(facing)][static_cast<std::size_t>(step % FRAMES)];
}

} // namespace qm
