#include "sheet.h"

#include <algorithm>

namespace rooms {
namespace {

bool blank(const paint::Canvas& picture) {
    return std::all_of(picture.pixels().begin(), picture.pixels().end(),
                       [](paint::Colour pixel) { return pixel.a == 0; });
}

}  // namespace

const std::vector<maps::Tile>& Sheet::cells(const Piece& piece) {
    const auto [entry, is_new] = pieces_.try_emplace(&piece);
    std::vector<maps::Tile>& tiles = entry->second;
    if (!is_new) return tiles;

    std::vector<paint::Canvas> frames;
    for (int frame = 0; frame < piece.habits.frames; ++frame) {
        frames.emplace_back(piece.wide * CELL, piece.high * CELL);
        piece.paint(frames.back(), frame);
    }
    const int count = piece.wide * piece.high;
    tiles.resize(count);

    // Still cells keep the piece's shape on the sheet, unless the same picture is there already. Moving ones need their
    // frames side by side.
    std::vector<bool> needed(count);
    std::vector<std::pair<int, std::string>> still;
    for (int i = 0; i < count; ++i) {
        std::vector<paint::Canvas> pictures;
        for (const paint::Canvas& frame : frames)
            pictures.push_back(frame.part(i % piece.wide * CELL, i / piece.wide * CELL, CELL, CELL));
        const auto same = [&](const paint::Canvas& picture) { return picture.pixels() == pictures.front().pixels(); };
        if (!std::all_of(pictures.begin(), pictures.end(), same)) {
            tiles[i] = cell(pictures, piece.habits.ms);
        } else if (!blank(pictures.front())) {
            still.emplace_back(i, bytes({pictures.front()}));
            needed[i] = known_.try_emplace(still.back().second).second;
        }
    }
    if (std::find(needed.begin(), needed.end(), true) != needed.end()) {
        const Spot spot = reserve(piece.wide, piece.high, needed);
        for (int i = 0; i < count; ++i) {
            if (!needed[i]) continue;
            const int column = spot.column + i % piece.wide, row = spot.row + i / piece.wide;
            const paint::Canvas picture = frames.front().part(i % piece.wide * CELL, i / piece.wide * CELL, CELL, CELL);
            canvas_.draw(picture, column * CELL, row * CELL);
            known_[bytes({picture})] = {name_, row * columns_ + column};
        }
    }
    for (const auto& [i, picture] : still) tiles[i] = known_.at(picture);
    return tiles;
}

}  // namespace rooms
