#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/clock.h"
#include "engine/input.h"
#include "panels/touch/touch_layout.h"

namespace qm {

// The fingers that are on the screen, each with one role: it steers, holds a button, pinches, is swallowed, or is left
// to be the mouse. It knows neither window nor game: places go in, and what they mean comes out.
class Fingers {
public:
    // What lies under the fingers.
    struct Ground {
        TouchLayout layout;
        Rect chat{};
        ZoneScales scales{};
        bool navigates = false; // the D-pad moves a cursor, and not the character
        bool crowded = false;   // a panel's own buttons may lie close to the utility row
    };
    struct Scaled {
        Zone zone;
        double scale;
    };
    struct Outcome {
        bool used = true;                     // else the finger is the mouse
        std::optional<TouchButton> pressed{}; // a button that fires, or a step of the cursor
        std::optional<Scaled> zone{};
        std::optional<Rect> chat{};
    };

    // The event's place is one of the picture.
    Outcome handle(const Event& event, const Ground& ground, Tick now);
    // The step of the cursor that is due because a finger rests on the D-pad.
    std::optional<TouchButton> repeat(const Ground& ground, Tick now);
    // All fingers are gone, and no button fires.
    void lift_all();

    // The way that the character is to walk: from -1 to 1, right and down.
    PointF axis() const;
    bool shows_pressed(TouchButton button) const;
    bool pinches_zone() const { return pinch_ && pinch_->zone; }

private:
    enum class Role { mouse, steering, button, swallowed, pinching };
    struct Finger {
        std::int64_t id;
        Point at;
        bool on_chat;
        Role role = Role::mouse;
        std::optional<TouchButton> button{}; // the one that it holds, or the way that it steers
        bool on_button = true;
        bool walks = false;
    };
    // As things were when the pinch began.
    struct Pinch {
        std::optional<Zone> zone; // none: the chat
        double distance, scale;
        Rect chat;
    };

    Finger* find(std::int64_t id);
    const Finger* steering() const;
    Outcome land(const Event& event, const Ground& ground, Tick now);
    Outcome move(Finger& finger, const Ground& ground, Tick now);
    Outcome steer(Finger& finger, const Ground& ground, Tick now);
    void lift(std::int64_t id);
    bool begin_pinch(Finger& newest, const Ground& ground);
    Outcome pinch() const;
    void end_pinch();

    std::vector<Finger> down_; // in the order in which they landed
    std::optional<Pinch> pinch_;
    Tick next_repeat_;
};

} // namespace qm
