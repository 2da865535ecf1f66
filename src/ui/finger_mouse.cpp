#include "ui/finger_mouse.h"

#include <utility>

namespace qm {
namespace {

using Kind = Event::Kind;

Event left_button(Kind kind, Point at) { return {.kind = kind, .button = 1, .at = at}; }

} // namespace

std::vector<Event> FingerMouse::translate(const Event& finger) {
    // A mouse gets to a place before it does anything there.
    std::vector<Event> made{{.kind = Kind::mouse_move, .at = finger.at}};
    if (finger.kind == Kind::finger_down) {
        if (down_.contains(finger.device)) made.insert(made.begin(), let_go(finger.device).front());
        made.push_back(left_button(Kind::mouse_down, finger.at));
    } else if (!down_.contains(finger.device)) {
        return {};
    }
    down_[finger.device] = finger.at;
    points_ = true;
    if (finger.kind == Kind::finger_up) made.push_back(let_go(finger.device).front());
    return made;
}

std::vector<Event> FingerMouse::pass_over(std::int64_t finger) {
    std::vector<Event> made = let_go(finger);
    if (down_.empty() && std::exchange(points_, false)) made.push_back({.kind = Kind::mouse_move, .at = {-1, -1}});
    return made;
}

std::vector<Event> FingerMouse::let_go(std::int64_t finger) {
    const auto lifted = down_.extract(finger);
    if (!lifted) return {};
    return {left_button(Kind::mouse_up, lifted.mapped())};
}

std::vector<Event> FingerMouse::let_go() {
    std::vector<Event> made;
    for (const auto& [finger, at] : std::exchange(down_, {})) made.push_back(left_button(Kind::mouse_up, at));
    return made;
}

} // namespace qm
