#pragma once

#include <functional>

#include "panels/touch/fingers.h"
#include "panels/touch/round_buttons.h"
#include "play/panel.h"

namespace qm {

// The controls that are drawn over the game: in mobile mode a D-pad and four face buttons for the two thumbs, and
// everywhere the utility row, which the desktop clicks. It says which button was pressed; what that means is for the
// play screen to say.
//
// This panel draws what the thumbs use, above all that they steer. The row is a panel of its own, below the menu.
class TouchControls final : public Panel {
public:
    // What the rest of the play screen is doing.
    struct Situation {
        bool hidden = false; // nothing is drawn, and every finger is the mouse
        bool menu_open = false, in_combat = false;
        bool navigates = false; // something holds the player, so the D-pad moves its cursor
        bool row_rests = false; // none of its buttons could do anything
    };
    struct Wires {
        std::function<Situation()> situation;
        std::function<void(TouchButton, bool repeated)> press; // a direction that is held reports itself again
        std::function<void(const Rect&)> resize_chat;
    };
    TouchControls(Play& play, Wires wires);

    // False for a finger that is to be the mouse.
    bool use_finger(const Event& event, const Viewport& viewport);
    void lift_all();
    PointF axis() const { return fingers_.axis(); }
    Panel& row() { return row_; }

    Grip grip() const override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    class Row final : public Panel {
    public:
        Row(Play& play, TouchControls& controls) : Panel(play, "UTIL"), controls_(controls) {}

        Grip grip() const override { return controls_.situation_.hidden ? Grip::closed : Grip::fixture; }
        bool handle(const Event& event, const Pointer& pointer) override;
        void draw(Canvas& canvas, const Pointer& pointer) override;

    private:
        std::optional<TouchButton> under(const Pointer& pointer) const;

        TouchControls& controls_;
        std::optional<TouchButton> held_; // with the mouse
    };

    void lay_out();
    void keep_scale();

    const Wires wires_;
    const RoundButtons looks_;
    Row row_;
    Situation situation_;
    TouchLayout layout_;
    Fingers::Ground ground_; // with the layout, but without the buttons that take no press
    Fingers fingers_;
    std::optional<Fingers::Scaled> pinched_; // the group that is being resized, until its scale is among the options
};

} // namespace qm
