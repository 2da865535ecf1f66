#include "figures/monster_picture.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "engine/image_edit.h"

namespace qm {
namespace {

// Frames are counted row by row. Most sheets have the one that faces right here.
constexpr std::int64_t USUAL_INDEX = 16;

bool divides(Size sheet, int cell) { return sheet.w % cell == 0 && sheet.h % cell == 0; }

Image frame_at(const Image& sheet, Size cell, std::int64_t index) {
    const int columns = sheet.width() / cell.w;
    return sheet.part({int(index % columns) * cell.w, int(index / columns) * cell.h, cell.w, cell.h});
}

// How likely it is that the picture is a sheet of such cells: most are filled, none to its edges. 0: it is none.
double likeness(const Image& sheet, int cell) {
    const int total = sheet.width() / cell * (sheet.height() / cell);
    if (!divides(sheet.size(), cell) || total < 8) return 0;
    int filled = 0;
    double density = 0;
    for (int i = 0; i < total; ++i) {
        const Image frame = frame_at(sheet, {cell, cell}, i);
        if (frame.visible().empty()) continue;
        ++filled;
        density += double(SolidMask(frame).count()) / (cell * cell);
    }
    if (filled == 0) return 0;
    const double share = double(filled) / total;
    density /= filled;
    if (share < 0.2 || share > 0.92 || density > 0.34) return 0;
    return 0.65 * share + 0.3 * (1 - density) + cell / 1024.0;
}

int likeliest_cell(const Image& sheet) {
    int best = 0;
    double most = 0;
    for (const int cell : {32, 16, 24, 48, 64}) {
        if (const double score = likeness(sheet, cell); score > most) {
            most = score;
            best = cell;
        }
    }
    return best;
}

int first_fitting_cell(Size sheet) {
    for (const int cell : {32, 64, 48, 24, 16}) {
        if (divides(sheet, cell) && sheet != Size{cell, cell}) return cell;
    }
    return 0;
}

} // namespace

Image pick_battle_frame(const Image& sheet, const BattleFrame& wanted) {
    if (sheet.size().empty()) return sheet;
    const std::int64_t given_w = wanted.width.value_or(0), given_h = wanted.height.value_or(0);
    // One side alone means a square.
    std::int64_t w = given_w > 0 ? given_w : given_h, h = given_h > 0 ? given_h : given_w;
    std::optional<std::int64_t> index = wanted.index;
    const bool unknown = !index && !wanted.width && !wanted.height;
    if (unknown) {
        w = h = likeliest_cell(sheet);
        index = USUAL_INDEX;
    } else if (w <= 0 || h <= 0) {
        w = h = first_fitting_cell(sheet.size());
    }
    if (w <= 0 || h <= 0 || w > sheet.width() || h > sheet.height()) return sheet;

    const Size cell{int(w), int(h)};
    const std::int64_t total = std::int64_t(sheet.width() / cell.w) * (sheet.height() / cell.h);
    if (total <= 1 || (!index && total <= USUAL_INDEX)) return sheet;
    if (unknown && total <= USUAL_INDEX) index = total / 2;
    const std::int64_t chosen = std::clamp<std::int64_t>(index.value_or(USUAL_INDEX), 0, total - 1);

    // An empty frame gives way to the nearest one with something in it, the earlier one first.
    for (std::int64_t away = 0; away < total; ++away) {
        for (const std::int64_t place : {chosen - away, chosen + away}) {
            if (place < 0 || place >= total) continue;
            Image frame = frame_at(sheet, cell, place);
            if (!frame.visible().empty()) return frame;
        }
    }
    return frame_at(sheet, cell, chosen);
}

Image MonsterPictures::get(const Monster& monster) {
    if (monster.sprite_path.empty()) return {};
    const auto text = [](const std::optional<std::int64_t>& number) { return number ? fmt::to_string(*number) : "-"; };
    const BattleFrame& frame = monster.battle_frame;
    const std::string key =
        fmt::format("{} {} {} {}", text(frame.index), text(frame.width), text(frame.height), monster.sprite_path);
    if (const Image* kept = pictures_.find(key)) return *kept;

    const std::string file = monster.sprite_path.substr(monster.sprite_path.find_last_of("/\\") + 1);
    for (const std::string& path :
         {monster.sprite_path, "monsters/" + file, file, std::string("monsters/default.png")}) {
        const Image* known = whole_.find(path);
        const Image sheet = known ? *known : sheets_.read(path);
        if (!sheet) continue;
        if (!known) whole_.put(path, sheet);
        log_line("[MON][SPRITE] Loaded '{}' sprite -> {}x{}", monster.name, sheet.width(), sheet.height());
        return pictures_.put(key, pick_battle_frame(sheet, frame));
    }
    log_line("[MON][SPRITE][WARN] Failed to load sprite for '{}': {}", monster.name, monster.sprite_path);
    return pictures_.put(key, {});
}

} // namespace qm
