#pragma once

#include <array>

#include "base/json.h"
#include "characters/player.h"
#include "engine/image.h"

namespace qm {

// A monster as the map shows it: a walk in four directions where its picture is such a sheet, else the whole picture,
// looking left or right.
class MonsterSheet {
public:
    static constexpr int SIDE = 64, FRAMES = 4;

    // `definition` is the monster's entry in the tables, which may say how the picture is divided. Without a picture it
    // is a red square.
    MonsterSheet(const Image& picture, const json::object& definition);

    bool walks() const { return walks_; }
    const Image& frame(Direction facing, int step) const;
    Point feet(Direction facing) const { return feet_[static_cast<std::size_t>(facing)]; }
    // The monster from the front, in its own size; none when there is no picture.
    const Image& portrait() const { return portrait_; }

private:
    std::array<std::array<Image, FRAMES>, 4> frames_;
    std::array<Point, 4> feet_;
    Image portrait_;
    bool walks_ = false;
};

} // namespace qm
