#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "base/clock.h"
#include "engine/input.h"

namespace qm {

// Turns game controllers and plain joysticks into the keys that every screen knows, so that none of them need know
// more. A trigger together with the right stick becomes a `quick_slot`.
//
// A key is down while anything holds it: a button, a stick, a hat or the keyboard itself. It goes down with the first
// of them and up with the last. A direction that a pad holds reports itself again and again, as a held key does.
class ControllerInputBridge {
public:
    struct Settings {
        bool enabled = true;
        bool ignore_sensors = false; // a phone reports them as joysticks, and tilting it would walk
    };
    explicit ControllerInputBridge(Settings settings);

    // The same events in the same order, with what a pad means in place of what it did. To be called in every frame.
    std::vector<Event> translate(const std::vector<Event>& events, Tick now);

private:
    struct Source {
        enum Kind { keyboard, button, axis, hat } kind = keyboard;
        std::int64_t device = -1;
        int number = 0;
        auto operator<=>(const Source&) const = default;
    };
    struct Combo {
        float x = 0, y = 0; // the right stick
        bool left_trigger = false, right_trigger = false;
        std::optional<int> slot;
    };

    void walk(const Event& event);
    void add_pad(const Event& event);
    void use_pad(const Event& event, Combo& combo);
    void use_keyboard(const Event& event);
    void move_axis(const Event& event, Combo& combo);
    void move_combo(const Event& event, Combo& combo);

    bool holds(Key key, const Source& source) const;
    void set_key(Key key, bool down, const Source& source);
    void repeat_direction(Tick now);
    void release(std::int64_t device);
    void release_all();

    const Settings settings_;
    std::map<std::int64_t, Combo> pads_;      // those that are listened to
    std::map<Key, std::set<Source>> sources_; // none of the sets is empty
    std::vector<Event> made_;
    Key direction_ = Key::none; // the one that a pad pressed last
    std::optional<Tick> repeats_;
};

} // namespace qm
