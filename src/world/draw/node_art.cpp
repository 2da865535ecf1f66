/*
 * Cuts the icons of gathering nodes out of sheets that hold them in one column, scales them to the
 * tile's size and keeps them by skill and size. icon() and crown() both go through icons(), which
 * reads a sheet on first use and turns to the first sheet when another gives nothing. foot() keeps
 * its answers by picture id, apart from the icons.
 */
#include "world/draw/node_art.h"

#include <algorithm>

#include "base/assets.h"
#include "base/log.h"
#include "engine/image_edit.h"
#include "engine/load_image.h"
#include "figures/actor_sheet.h"
#include "rules/gathering.h"

namespace qm {
namespace {

constexpr int CELL = 16; // pixels of a side, as painted

struct Sheet {
    std::string_view skill, file, other_file, tag;
};
// The first one also stands in for those that are missing.
// clang-format off
constexpr Sheet SHEETS[] = {
    {"mining",      "oresheet",     "",          "[PROF][ICON][WARN]"},
    {"woodcutting", "treesheet",    "",          "[PROF][ICON][TREE][WARN]"},
    {"foraging",    "berrysheet",   "",          "[PROF][ICON][BERRY][WARN]"},
    {"fishing",     "fishingsheet", "fishsheet", "[PROF][ICON][FISH][WARN]"},
};
// clang-format on

std::vector<Image> read_icons(const Assets& assets, const Sheet& sheet, int side) {
    const auto path = [](std::string_view file) { return fmt::format("tiles/professions/{}.png", file); };
    std::vector<Image> icons;
    guarded(sheet.tag, [&] {
        // The other name is tried only if the first file doesn't exist.
        const bool renamed = !sheet.other_file.empty() && !assets.exists(path(sheet.file));
        const Image column = load_image(assets, path(renamed ? sheet.other_file : sheet.file));
        // A last row that isn't complete is left out: a height of 40 gives two icons.
        for (int y = 0; y + CELL <= column.height(); y += CELL) {
            icons.push_back(scaled(column.part({0, y, CELL, CELL}), {side, side}));
        }
    });
    return icons;
}

} // namespace

const std::vector<Image>& NodeArt::icons(std::string_view skill, int tile_size) {
    static const std::vector<Image> none;
    const Sheet* sheet = std::ranges::find(SHEETS, skill, &Sheet::skill);
    if (sheet == std::end(SHEETS)) return none;
    // The key must use the table's skill and not the caller's, whose text may be gone while the
    // map still points to it. The entry stays even if nothing could be read, so a missing sheet
    // isn't looked for again.
    const auto [kept, is_new] = icons_.try_emplace({sheet->skill, tile_size});
    if (is_new) kept->second = read_icons(assets_, *sheet, tile_size);
    return kept->second.empty() && sheet != &SHEETS[0] ? icons(SHEETS[0].skill, tile_size) : kept->second;
}

Image NodeArt::icon(const NodeCell& node, int tile_size) {
    const std::vector<Image>& all = icons(node.skill, tile_size);
    const std::int64_t row = icon_row_of(node);
    return row >= 0 && row < std::ssize(all) ? all[std::size_t(row)] : Image();
}

Image NodeArt::crown(std::int64_t row, int tile_size) {
    const std::vector<Image>& all = icons("woodcutting", tile_size);
    // The empty case must go first, since a clamp with an upper bound of -1 is undefined.
    return all.empty() ? Image() : all[std::size_t(std::clamp<std::int64_t>(row, 0, std::ssize(all) - 1))];
}

Point NodeArt::foot(const Image& picture) {
    if (const Point* known = feet_.find(picture.id())) return *known;
    return feet_.put(picture.id(), feet_of({&picture, 1}, picture.width()));
}

} // namespace qm
