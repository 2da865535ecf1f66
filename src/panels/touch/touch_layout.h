#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/geometry.h"

namespace qm {

// clang-format off
enum class TouchButton {
    left, up, right, down,                          // the D-pad
    interact, spell, item, menu, back,              // the face buttons: A, X, Y, and M or Back
    chat, quest, online, shop, leaderboard, codex,  // the utility row
};
// clang-format on

// The three groups of controls. The player sizes each one by itself.
enum class Zone { dpad, face, util };

class ZoneScales {
public:
    double of(Zone zone) const { return scales_[static_cast<std::size_t>(zone)]; }
    // The scale is held within the zone's range.
    void set(Zone zone, double scale);

private:
    std::array<double, 3> scales_{1, 1, 1};
};

// All that the places of the controls depend on.
struct TouchScene {
    Size screen;
    double ui_scale = 1.15;
    ZoneScales scales{};
    bool menu_open = false, in_combat = false;
    int bar_top = 0;  // 0: there is no bar
    Rect chat{};      // the D-pad keeps clear of chat and condition
    Rect condition{}; // the player's hit points
};

struct RoundButton {
    TouchButton name;
    Point centre;
    int radius;

    Rect square(int grown_by = 0) const { return Rect(centre.x, centre.y, 0, 0).inset(-radius - grown_by); }
};

// Where each control lies, and which one a place belongs to.
struct TouchLayout {
    explicit TouchLayout(const TouchScene& scene = {});

    std::vector<RoundButton> dpad, face;
    std::vector<RoundButton> utility; // empty in combat
    Point dpad_center;
    int dpad_hit_r = 0, dpad_deadzone = 0, dpad_outer_r = 0;
    int slop = 0; // how far beside a button a finger still presses it

    // The way of the D-pad at this place. In its middle and along the diagonals a finger keeps the way that it had.
    std::optional<TouchButton> direction_at(Point at, std::optional<TouchButton> before) const;
    // Whether a place is among the thumbs' controls, on one or between them.
    bool on_thumb_controls(Point at, int pad) const;
    std::optional<Zone> zone_at(Point at) const;
};

// The nearest button that is no further than `reach` from this place.
const RoundButton* button_at(const std::vector<RoundButton>& buttons, Point at, int reach);

} // namespace qm
