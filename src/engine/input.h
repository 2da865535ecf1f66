// What players do, as the window reports it. Pointers are in window pixels: see Viewport.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/geometry.h"

namespace qm {

// Keys that write something are their lower-case character: Key('w'). The numbers are the same on every system, so a
// key may be stored; key_name is for people.
enum class Key : std::int32_t {
    none = 0,
    backspace = 8,
    tab = 9,
    enter = 13,
    escape = 27,
    space = 32,
    del = 127,
    caps_lock = 0x40000039,
    f1,
    f2,
    f3,
    f4,
    f5,
    f6,
    f7,
    f8,
    f9,
    f10,
    f11,
    f12,
    print_screen,
    insert = 0x40000049,
    home,
    page_up,
    end = 0x4000004D,
    page_down,
    right,
    left,
    down,
    up,
    keypad_divide = 0x40000054,
    keypad_multiply,
    keypad_minus,
    keypad_plus,
    keypad_enter,
    keypad_1,
    keypad_2,
    keypad_3,
    keypad_4,
    keypad_5,
    keypad_6,
    keypad_7,
    keypad_8,
    keypad_9,
    keypad_0,
    left_ctrl = 0x400000E0,
    left_shift,
    left_alt,
    left_meta,
    right_ctrl,
    right_shift,
    right_alt,
    right_meta,
    app_back = 0x4000010E, // the Back button of a phone
};

std::string key_name(Key key);
Key key_named(std::string_view name); // Key::none when there is no such key

struct Event {
    enum class Kind {
        quit,         // the system ends the program
        close_window, // the player would like to end the program
        key_down,
        key_up,
        text,         // what the keys wrote, in `text`; only while text input is on
        text_editing, // an unfinished word of an input method
        mouse_down,   // `button` at `at`
        mouse_up,
        mouse_move,
        wheel,       // `steps`: up and right are positive
        finger_down, // `device` tells fingers apart
        finger_move,
        finger_up,
        pad_added, // a game controller: `device`, its name in `text`
        pad_removed,
        pad_down, // `button`
        pad_up,
        pad_axis, // `axis`, and `value` from -1 to 1
        pad_hat,  // `button` is the hat's number, `steps` its direction: up and right are positive
        // Made of a controller's trigger and right stick: `button` is a slot of the bar, from 0. See `of_spells`.
        quick_slot,
        resized, // the window has a new size
        shown,   // the window can be seen again
        focus_gained,
        focus_lost,
        to_background, // on phones
        to_foreground,
    };

    Kind kind = Kind::quit;
    Key key = Key::none;
    bool repeated = false; // a key that is held reports itself again
    bool shift = false, ctrl = false, alt = false, meta = false;
    std::string text;
    int button = 0; // mouse: 1 left, 2 middle, 3 right
    Point at;
    Point steps;
    std::int64_t device = 0;
    int axis = 0;
    float value = 0;
    // A joystick whose layout nobody knows: its buttons and axes have its maker's numbers. All others have those of the
    // usual controller with two sticks.
    bool plain_pad = false;
    bool of_spells = false; // a quick slot on the bar of spells, not on that of things to use up
};

} // namespace qm
