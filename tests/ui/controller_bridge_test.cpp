/*
 * Feeds made-up pad, joystick and keyboard events to the bridge and compares what comes out. The
 * first test writes keys and quick slots as text, so that a whole sequence fits on one line of a
 * table; the second lets time pass without events and counts repeats.
 */
#include "ui/controller_bridge.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "ui/events.h"

namespace qm {
namespace {

using Kind = Event::Kind;

// STRANGER is never announced with pad_added, so its events must be dropped.
constexpr std::int64_t PAD = 3, JOYSTICK = 4, SENSOR = 5, STRANGER = 6;
constexpr int LX = 0, LY = 1, RX = 2, RY = 3, LT = 4, RT = 5;

Event down(int button, std::int64_t device = PAD) {
    return {.kind = Kind::pad_down, .button = button, .device = device, .plain_pad = device != PAD};
}
Event up(int button, std::int64_t device = PAD) {
    return {.kind = Kind::pad_up, .button = button, .device = device, .plain_pad = device != PAD};
}
Event axis(int number, float value, std::int64_t device = PAD) {
    return {.kind = Kind::pad_axis, .device = device, .axis = number, .value = value, .plain_pad = device != PAD};
}
Event hat(int x, int y, int number = 0) {
    return {.kind = Kind::pad_hat, .button = number, .steps = {x, y}, .device = JOYSTICK, .plain_pad = true};
}

// "+Up -Up item0"
std::string told(ControllerInputBridge::Settings settings, const std::vector<Event>& events) {
    // A new bridge for each case, so no held key carries over. The devices are added in a call of
    // their own, whose result is ignored.
    ControllerInputBridge bridge(settings);
    bridge.translate({{.kind = Kind::pad_added, .text = "Pad", .device = PAD},
                      {.kind = Kind::pad_added, .text = "Stick", .device = JOYSTICK, .plain_pad = true},
                      {.kind = Kind::pad_added, .text = "Android ACCELEROMETER", .device = SENSOR, .plain_pad = true}},
                     Tick{1h});
    std::string text;
    for (const Event& event : bridge.translate(events, Tick{1h})) {
        if (event.kind == Kind::key_down) text += " +" + key_name(event.key);
        if (event.kind == Kind::key_up) text += " -" + key_name(event.key);
        if (event.kind == Kind::quick_slot)
            text += fmt::format(" {}{}", event.of_spells ? "spell" : "item", event.button);
    }
    // Each piece starts with a space, and the first is cut off. On an empty text substr(1) would
    // throw.
    return text.empty() ? text : text.substr(1);
}

TEST(ControllerInputBridge, PadsBecomeKeysAndQuickSlots) {
    const Event unplugged{.kind = Kind::pad_removed, .device = PAD}, focus_lost{.kind = Kind::focus_lost};
    const Event key_down = key(Kind::key_down, Key::up), key_up = key(Kind::key_up, Key::up);
    // A key stays down while anything holds it: after D-pad and stick both press Up, "-Up" comes
    // only with the last release. A stick presses at 0.6 but not at 0.57, and still holds at 0.5
    // until 0.41 lets go, so trembling makes no second press. When a pad is unplugged, only its
    // own keys are released. Losing the focus releases Space for the pad, but sends no "-Up" for
    // the keyboard's key.
    const struct {
        const char* what;
        std::vector<Event> events;
        // A quick slot needs a trigger and the right stick: LT gives items, RT spells, and RT wins
        // while both are held. Left is slot 0, up 1, right 2. It fires once per push, so 0.5
        // doesn't count as letting go but 0 does. To change slots the new direction must clearly
        // lead: 0.75 against 0.7 stays at item0, 0.79 moves on to item1.
        const char* expected;
    } CASES[] = {
        {"buttons",
         {down(0), down(1), down(2), down(3), down(6), down(7), down(9), down(10)},
         "+Space +Escape +Return +X +PageUp +PageDown"},
        {"a joystick's own numbers", {down(6, JOYSTICK), down(9, JOYSTICK), down(7, JOYSTICK), up(9, JOYSTICK)}, "+X"},
        {"D-pad and stick together", {down(11), axis(LY, -1), axis(LY, 0), down(0), up(11)}, "+Up +Space -Up"},
        {"the keyboard lets go first", {key_down, down(11), key_up, down(0), up(11)}, "+Up +Space -Up"},
        {"the pad lets go first", {down(11), key_down, up(11), down(0), key_up}, "+Up +Space -Up"},
        {"not far enough", {axis(LX, 0.57f)}, ""},
        {"a trembling thumb", {axis(LX, 0.6f), axis(LX, 0.5f), axis(LX, 0.6f), axis(LX, 0.41f)}, "+Right -Right"},
        {"across in one go", {axis(LX, -1), axis(LX, 1)}, "+Left -Left +Right"},
        {"a hat", {hat(1, 1), hat(1, 0), hat(0, -1), hat(-1, 0, 1)}, "+Right +Up -Up -Right +Down"},
        {"unplugged", {down(14), down(0, JOYSTICK), unplugged, down(13)}, "+Right +Space -Right"},
        {"the focus is lost", {down(0), key_down, focus_lost, up(0), down(11)}, "+Space +Up -Space +Up"},
        {"it forgets the trigger", {axis(LT, 1), focus_lost, axis(RX, 1)}, ""},
        {"both triggers", {axis(LT, 1), axis(RX, -1), axis(RX, -0.9f), axis(RT, 1), axis(RT, 0)}, "item0 spell0 item0"},
        {"pushed again",
         {axis(RT, 1), axis(RX, 1), axis(RX, 0.5f), axis(RX, 1), axis(RX, 0), axis(RX, 1)},
         "spell2 spell2"},
        {"down is no slot", {axis(LT, 1), axis(RY, 1)}, ""},
        {"nearly the next slot", {axis(LT, 1), axis(RX, -0.7f), axis(RY, -0.75f)}, "item0"},
        {"the next slot", {axis(LT, 1), axis(RX, -0.7f), axis(RY, -0.79f)}, "item0 item1"},
        {"a trigger that rests at -1", {axis(LT, -1, JOYSTICK), axis(RX, 1, JOYSTICK)}, ""},
        {"a sensor on the desktop", {axis(LX, 1, SENSOR)}, "+Right"},
        {"a pad that was never plugged in", {down(0, STRANGER)}, ""},
    };
    for (const auto& one : CASES) EXPECT_EQ(told({}, one.events), one.expected) << one.what;

    // The sensor's push to the right is dropped while the joystick still works.
    EXPECT_EQ(told({.ignore_sensors = true}, {axis(LX, 1, SENSOR), axis(LY, 1, JOYSTICK)}), "+Down");
    // Switched off, the bridge drops the pad but passes the keyboard through.
    EXPECT_EQ(told({.enabled = false}, {down(0), key_down}), "+Up");
}

TEST(ControllerInputBridge, OnlyADirectionThatAPadHoldsRepeats) {
    const struct {
        const char* what;
        // `first` happens at the start, `later` 100 ms after it, before the frames are counted.
        std::vector<Event> first, later;
        int repeats;
    } CASES[] = {
        {"the D-pad", {down(12)}, {}, 8},
        {"the stick", {axis(LY, 1)}, {}, 8},
        {"let go", {down(12)}, {up(12)}, 0},
        {"the last one pressed", {down(12), down(13)}, {up(12)}, 8},
        {"a button", {down(0)}, {}, 0},
        {"a keyboard repeats by itself", {down(12), key(Kind::key_down, Key::down)}, {up(12)}, 0},
    };
    for (const auto& one : CASES) {
        ControllerInputBridge bridge({});
        Tick now{1h};
        bridge.translate({{.kind = Kind::pad_added, .text = "Pad", .device = PAD}}, now);
        bridge.translate(one.first, now);
        bridge.translate(one.later, now += 100ms);
        int repeats = 0;
        // 90 frames of 10 ms end one second after the press. The event lists are empty, so repeats
        // come from the passing time alone, and translate() has to be called in every frame.
        for (int frame = 0; frame < 90; ++frame) {
            for (const Event& event : bridge.translate({}, now += 10ms)) repeats += event.repeated;
        }
        EXPECT_EQ(repeats, one.repeats) << one.what;
    }
}

} // namespace
} // namespace qm
