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

Point Slider::knob() const {
    const double part = high_ > low_ ? double(value_ - low_) / double(high_ - low_) : 0;
    return {track_.x + static_cast<int>(part * track_.w), track_.centre().y};
}

bool Slider::handle(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::mouse_up && event.button == 1) return std::exchange(dragged_, false);
    if (is_left_press(event)) {
        const bool on_track = pointer.on(track_);
        dragged_ = !track_.empty() && (on_track || pointer.on(centred({4 * KNOB, 4 * KNOB}, knob())));
        if (!on_track) return dragged_; // taking hold of the knob doesn't move it
    } else if (event.kind != Event::Kind::mouse_move || !dragged_) {
        return false;
    }
    const Rect track = pointer.viewport.to_window(track_);
    const double part = bound(double(pointer.at.x - track.x) / std::max(1, track.w), 0.0, 1.0);
    set_value(low_ + round_even(part * double(high_ - low_)));
    return true;
}

bool Slider::handle_wheel(const Event& event, const Pointer& pointer, std::int64_t step) {
    if (event.kind != Event::Kind::wheel || event.steps.y == 0) return false;
    if (track_.empty() || !pointer.on(track_.inset(-2 * KNOB))) return false;
    const std::int64_t from = event.steps.y > 0 ? value_ : value_ + step - 1;
    set_value((from / step + event.steps.y) * step);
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
