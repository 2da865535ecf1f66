#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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
    bool in_combat = false; // says so above all that
    Rgb colour{255, 255, 255};
};

// Nobody sees his own level. `listed` is what the server's lists of staff say of him.
Nameplate nameplate_of(const Player& player, bool is_local, StaffTitle listed = StaffTitle::none);
// Characters of the game have a nameplate when they offer something.
bool role_has_nameplate(std::string_view role);

// A plate with its text rendered, to be drawn wherever there is room.
class WrittenPlate {
public:
    WrittenPlate(Fonts& fonts, const Nameplate& plate, int tile_size);

    // What the plate covers. `anchor` lies above the head, at the left edge of the tile.
    Rect area(Point anchor) const;
    void draw(Canvas& canvas, Point anchor) const;

private:
    struct Line {
        Image picture;
        int raised = 0;
    };
    void add(const Image& picture, int raised);

    std::array<Line, 3> lines_; // level, title, name
    Image combat_label_;        // none outside a fight
    int label_room_ = 0;
    int count_ = 0;
    int tile_size_, gap_, lift_;
    int line_height_ = 1, width_ = 1;
};

// By how much each plate has to rise so that it covers no other. They keep the order of the people: the lower one
// stays, and of two in one row the earlier one. In a crowd there is no room for all: nothing stands for a plate that
// would have to rise too far.
std::vector<std::optional<int>> keep_apart(std::vector<Rect> plates);

} // namespace qm
