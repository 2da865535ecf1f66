/*
 * Turns pointer positions into values by way of places, which are numbered evenly along the track.
 * Dragging, stepping and drawing share this conversion, and `set_value` holds each result within
 * the range. Events are tested against the track of the last `draw`, so before that the slider
 * can't be grasped.
 */
#include "ui/slider.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "ui/presses.h"

namespace qm {

void Slider::set_range(std::int64_t low, std::int64_t high) {
    low_ = low;
    high_ = std::max(low, high);
    set_value(value_);
}

void Slider::set_value(std::int64_t value) { value_ = bound(value, low_, high_); }

void Slider::step(std::int64_t by) {
    const std::int64_t place = place_of(value_);
    // A value between two places, as 115 among prices, counts as place 101, which is 110. A step
    // down must stop at 110 and not skip it for 109 or 100, so one place is given back; a step up
    // goes to 120.
    const bool lies_behind_it = value_at(place) < value_;
    set_value(value_at(place + by + (by < 0 && lies_behind_it ? 1 : 0)));
}

// ---- Along the track ------------------------------------------------------------------------------------------------

// A price that has no place of its own takes the one before it.
std::int64_t Slider::place_of(std::int64_t value) const {
    // Each division by ten skips the 90 places of one decade: 2500 becomes 25 with 180 skipped,
    // place 205. `value_at` undoes it.
    std::int64_t skipped = 0;
    for (; scale_ == Scale::prices && value >= 100; value /= 10) skipped += 90;
    return value + skipped;
}

std::int64_t Slider::value_at(std::int64_t place) const {
    std::int64_t unit = 1;
    for (; scale_ == Scale::prices && place >= 100; place -= 90) unit *= 10;
    return place * unit;
}

std::int64_t Slider::last_place() const {
    const std::int64_t place = place_of(high_);
    // A top of 115 lies past place 101, so it gets place 102. That would mean 120, which
    // `set_value` cuts to 115.
    return value_at(place) < high_ ? place + 1 : place;
}

Point Slider::knob() const {
    const std::int64_t first = place_of(low_), last = last_place();
    const double part = last > first ? double(place_of(value_) - first) / double(last - first) : 0;
    // The top value is drawn at the very end, even where its own place comes before the last.
    return {track_.x + static_cast<int>((value_ == high_ && last > first ? 1 : part) * track_.w), track_.centre().y};
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool Slider::handle(const Event& event, const Pointer& pointer) {
    // A release counts as used only if a drag was under way.
    if (event.kind == Event::Kind::mouse_up && event.button == 1) return std::exchange(dragged_, false);
    if (event.kind == Event::Kind::wheel && event.steps.y != 0) {
        if (track_.empty() || !pointer.on(track_.inset(-2 * KNOB))) return false;
        step(event.steps.y);
        return true;
    }
    if (is_left_press(event)) {
        const bool on_track = pointer.on(track_);
        // The knob can be grasped in a square of 32 pixels, wider than it looks.
        dragged_ = !track_.empty() && (on_track || pointer.on(centred({4 * KNOB, 4 * KNOB}, knob())));
        if (!on_track) return dragged_; // taking hold of the knob doesn't move it
    } else if (event.kind != Event::Kind::mouse_move || !dragged_) {
        return false;
    }
    // `pointer.at` is in window pixels, so the track is converted to match.
    const Rect track = pointer.viewport.to_window(track_);
    const double part = bound(double(pointer.at.x - track.x) / std::max(1, track.w), 0.0, 1.0);
    const std::int64_t first = place_of(low_);
    // With prices from 0 to 1000 there are places 0 to 190, so the middle of the track means 95.
    set_value(value_at(first + round_even(part * double(last_place() - first))));
    return true;
}

void Slider::draw(Canvas& canvas, const Rect& track, Rgb colour) {
    track_ = track;
    const float radius = static_cast<float>(track.h) / 2;
    const Point at = knob();
    canvas.fill_round(track, {60, 60, 60}, radius);
    canvas.fill_round({track.x, track.y, at.x - track.x, track.h}, colour, radius);
    const PointF middle{static_cast<float>(at.x), static_cast<float>(at.y)};
    canvas.fill_circle(middle, KNOB + 1, {50, 50, 50});
    canvas.fill_circle(middle, KNOB, {240, 240, 240});
}

} // namespace qm
