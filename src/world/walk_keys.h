#pragma once

#include <array>
#include <optional>

#include "characters/player.h"
#include "engine/input.h"

namespace qm {

// Which way the player wants to go: arrow keys or WASD, and a stick or touch pad. A key that is pressed and let go
// between two frames still counts in the next one.
class WalkKeys {
public:
    // Takes in what concerns it; a window that lost the focus hears of no key that is let go.
    void handle(const Event& event);
    // The way of the stick or touch pad, from -1 to 1, right and down.
    void set_axis(PointF axis) { axis_ = axis; }
    // For a menu that opens: nothing is held until a key is pressed anew.
    void release();

    // Up and down win over left and right; opposite ways cancel each other.
    std::optional<Direction> direction() const;
    // To be called after each frame that asked.
    void frame_over() { tapped_.fill(false); }

private:
    std::array<bool, 8> held_{}, tapped_{}; // in the order of the table of keys
    PointF axis_;
};

} // namespace qm
