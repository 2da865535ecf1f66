#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "characters/player.h"
#include "engine/canvas.h"
#include "engine/font.h"

namespace qm {

enum class StaffTitle { none, moderator, game_master };

// What stands over somebody's head: level, title and name, one above the other.
struct Nameplate {
    std::string name; // empty: "NPC"
    std::optional<std::int64_t> level{};
    StaffTitle title = StaffTitle::none;
    bool is_player = false; // a little larger
};

// Nobody sees his own level. `listed` is what the server's lists of staff say of him.
Nameplate nameplate_of(const Player& player, bool is_local, StaffTitle listed = StaffTitle::none);
// Characters of the game have one when they offer something.
bool role_has_nameplate(std::string_view role);

// `anchor` lies above the head, at the left edge of the tile. Returns the upper edge, for what is stacked above.
// `compact` sets the lines closer, as in combat.
int draw_nameplate(Canvas& canvas, Fonts& fonts, const Nameplate& plate, Point anchor, int tile_size,
                   bool compact = false);

} // namespace qm
