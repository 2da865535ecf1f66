#pragma once

#include <cstddef>

#include "engine/geometry.h"

namespace qm::battle_view {

// Where somebody stands. Further back he is smaller and breathes less.
struct Slot {
    Point foot;
    double scale = 1;
    double depth = 0; // 0 in front, 1 at the back
};

// What one moment of breathing does to a figure.
struct Breath {
    Point offset;
    double wide = 1, high = 1;
};

// What decides how large an enemy is drawn.
struct Build {
    Size picture; // empty when he has none
    Rect visible; // within the picture
    bool boss = false;
    bool doubled = false; // painted small in his cell, and shown twice as large for it
};

// The places and sizes of a fight on a screen of one size: numbers only. Enemies stand left of the middle, the party
// right of it, and the rail beyond them.
class Layout {
public:
    static constexpr int ACTOR_SIDE = 128; // of a figure in the middle distance
    static constexpr std::size_t ENEMY_SLOTS = 6;

    explicit Layout(Size size = {});

    // The number of the slot of one of so many enemies. Those who find none stand on the last.
    static std::size_t enemy_slot_number(std::size_t index, std::size_t count);
    Slot enemy_slot(std::size_t number) const;
    Slot member_slot(std::size_t index, std::size_t count) const;

    Rect enemy_place(const Build& build, const Slot& slot, const Breath& breath = {}) const;
    Rect member_place(const Slot& slot, const Breath& breath = {}) const;
    // A panel, moved and cut so that it lies on the screen and above the strip.
    Rect fitted(Rect panel) const;

    Point middle() const { return {screen.w / 2, screen.h / 2}; }

    Size screen;
    int rail_x, rail_width;
    int bottom; // of the scene: below lies an empty strip

private:
    // The patch of ground of one side.
    struct Cluster {
        Point anchor;
        Size size;
        Point at(double across, double down) const;
    };
    Cluster enemies_, party_;
};

} // namespace qm::battle_view
