// The questions that nearly everybody has about an event.
#pragma once

#include "engine/input.h"

namespace qm {

// The key that goes down, or Key::none. For moving through a list: a key that is held counts again and again.
inline Key pressed(const Event& event) { return event.kind == Event::Kind::key_down ? event.key : Key::none; }
// The key that goes down, for what must happen once, however long it is held.
inline Key newly_pressed(const Event& event) { return event.repeated ? Key::none : pressed(event); }

constexpr bool confirms(Key key) { return key == Key::enter || key == Key::keypad_enter || key == Key::space; }
constexpr bool cancels(Key key) { return key == Key::escape || key == Key::backspace; }

// Where nothing is typed, W, A, S and D do what the arrows do, and Y and N answer a question like Enter and Escape.
constexpr Key arrow_key(Key key) {
    return key == Key('w')   ? Key::up
           : key == Key('a') ? Key::left
           : key == Key('s') ? Key::down
           : key == Key('d') ? Key::right
                             : key;
}
constexpr Key answer_key(Key key) { return key == Key('y') ? Key::enter : key == Key('n') ? Key::escape : key; }

// Whether an event could decide something: it presses a button, or a key that doesn't only move the choice.
inline bool decides(const Event& event) {
    switch (arrow_key(pressed(event))) {
        case Key::none:
            return event.kind == Event::Kind::mouse_down || event.kind == Event::Kind::finger_down;
        case Key::up:
        case Key::down:
        case Key::left:
        case Key::right:
        case Key::tab:
        case Key::page_up:
        case Key::page_down:
        case Key::home:
        case Key::end:
            return false;
        default:
            return true;
    }
}

inline bool is_finger(const Event& event) {
    return event.kind == Event::Kind::finger_down || event.kind == Event::Kind::finger_move ||
           event.kind == Event::Kind::finger_up;
}
// Whether keys, buttons and fingers that are down now may never be reported as let go.
inline bool lets_all_go(const Event& event) {
    return event.kind == Event::Kind::focus_lost || event.kind == Event::Kind::to_background;
}

inline bool is_left_press(const Event& event) { return event.kind == Event::Kind::mouse_down && event.button == 1; }
inline bool is_right_press(const Event& event) { return event.kind == Event::Kind::mouse_down && event.button == 3; }

} // namespace qm
