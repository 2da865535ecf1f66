#pragma once

#include <string>

#include "characters/player.h"

namespace qm {

// Which picture of itself a figure shows. All sheets are cut by the same plan, so one pose finds the cell of the body
// and of everything worn on it.
struct Pose {
    Direction facing = Direction::down;
    int frame = 0; // 0 to 3; 0 is standing
    bool working = false;
    std::string tool{};       // "pickaxe", "axe" or "rod"; in place of the weapon
    bool common_body = false; // the figure that all share, unless he wears a skin: an uploaded sheet lacks the cell
    bool operator==(const Pose&) const = default;
};

// Fights name the cells of a player's sheet by number, row by row: 19 is the battle stance, the victory spin ends on
// 17, and the last row holds the swing. That one everybody has of his own.
inline Pose battle_pose(int tile) {
    const auto facing = static_cast<Direction>(tile / 4 % 4);
    return {.facing = facing, .frame = tile % 4, .working = tile >= 16, .common_body = tile < 28};
}

} // namespace qm
