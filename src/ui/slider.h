#pragma once

#include <cstdint>

#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/pointer.h"

namespace qm {

// A whole number between two others, chosen with the pointer, the wheel or keys: a quantity, a price.
class Slider {
public:
    // How the numbers lie along the track: evenly; or as prices do, one by one up to 100, then 110, 120 up to 1000,
    // then 1100 and so on. So a long range has its small numbers apart from each other, and its large ones are round.
    enum class Scale { even, prices };
    explicit Slider(Scale scale = Scale::even) : scale_(scale) {}

    // The value stays within the range. A `high` below `low` counts as `low`.
    void set_range(std::int64_t low, std::int64_t high);
    void set_value(std::int64_t value);
    std::int64_t value() const { return value_; }
    // Moves the value by so many numbers along the track.
    void step(std::int64_t by);

    // A left press on track or knob, and the moves and the release that follow it, and the wheel over it; says whether
    // the event was one of them. Beyond the track's ends the pointer means those ends.
    bool handle(const Event& event, const Pointer& pointer);
    void draw(Canvas& canvas, const Rect& track, Rgb colour);

private:
    static constexpr int KNOB = 8; // radius

    // Places along the track. Each number that can be chosen takes one, so large prices lie as close as small ones.
    std::int64_t place_of(std::int64_t value) const;
    std::int64_t value_at(std::int64_t place) const;
    std::int64_t last_place() const;
    Point knob() const;

    Scale scale_;
    std::int64_t low_ = 0, high_ = 0, value_ = 0;
    Rect track_; // where it was drawn
    bool dragged_ = false;
};

} // namespace qm
