/*
 * Declares a grid that its owner places, draws and feeds with events, while it keeps the chosen
 * cell itself.
 */
#pragma once

#include <span>
#include <string_view>

#include "characters/gear.h"
#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/click_areas.h"
#include "ui/pointer.h"

namespace qm {

class Play;

// What the player wears, in two columns. Keys take it off; a click only chooses.
class GearGrid {
public:
    static constexpr int PITCH = 25;
    struct Cell {
        GearSlot slot;
        std::string_view label, icon;
    };
    GearGrid(Play& play, std::span<const Cell> cells) : play_(play), cells_(cells) {}

    bool handle(const Event& event, const Pointer& pointer);
    // An odd last cell still takes a whole row: five cells make three rows, 75 high.
    int height() const { return (count() + 1) / 2 * PITCH; }
    void draw(Canvas& canvas, Point at, int width);

private:
    int count() const { return static_cast<int>(cells_.size()); }
    int neighbour(Key key) const;
    void choose(int cell);
    void take_off();

    Play& play_;
    // Refers to the caller's cells without owning them, so they must outlive the grid.
    const std::span<const Cell> cells_;
    int chosen_ = 0;
    ClickAreas<int> places_;
};

} // namespace qm
