#pragma once

#include <cstdint>

#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/pointer.h"

namespace qm {

// A whole number between two others, chosen with the pointer: a quantity, a price.
class Slider {
public:
    // The value stays within them. A `high` below `low` counts as `low`.
    void set_range(std::int64_t low, std::int64_t high);
    void set_value(std::int64_t value);
    std::int64_t value() const { return value_; }

    // A left press on track or knob, and the moves and the release that follow it; says whether the event was one of
    // them. Beyond the track's ends the pointer means those ends.
    bool handle(const Event& event, const Pointer& pointer);
    // The wheel over it, for values that lie between two pixels: a notch goes to the next multiple of `step`. Says
    // whether the event was that.
    bool handle_wheel(const Event& event, const Pointer& pointer, std::int64_t step);
    // For an owner who closes during a drag, and so will never hear of the release.
    void let_go() { dragged_ = false; }
    void draw(Canvas& canvas, const Rect& track, Rgb colour);

private:
    static constexpr int KNOB = 8; // radius

    Point knob() const;

    std::int64_t low_ = 0, high_ = 0, value_ = 0;
    Rect track_; // where it was drawn
    bool dragged_ = false;
};

} // namespace qm
