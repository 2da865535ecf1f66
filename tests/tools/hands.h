#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/random.h"
#include "engine/image.h"
#include "engine/input.h"

namespace qm {

struct ClientContext;

// A player's hands and eyes at a client in a window that nobody sees. Places are those of the picture, whatever the
// size of the window.
//
// The hands are as quick as people's, who know the way and don't wait for the game. What comes by itself, or from a
// server far away, has to be read first: `reads`.
class Hands {
public:
    // The time from one press to the next. A key stays down for a moment, so quick ones overlap.
    struct Pace {
        std::chrono::milliseconds quickest, slowest;
    };
    static constexpr Pace LIVELY{110ms, 270ms};
    Pace pace = LIVELY;

    virtual ~Hands() = default;
    virtual ClientContext& context() = 0;
    // Hands over what was done since the last frame, and draws.
    virtual void frame(std::chrono::milliseconds step = 16ms) = 0;

    // Time passes for whoever plays here. Only the frames in which something is done are drawn, and the last one.
    virtual void pass(std::chrono::milliseconds time) = 0;

    // --- These wait for the next frame. ---

    void give(Event event) { events_.push_back(std::move(event)); }
    // From now on each frame also gets what the window reports: see devices.h.
    void listen_to_window();
    // A key also writes, while there is a field to write into.
    void key_down(Key key, bool ctrl = false);
    // What a key that is held sends again and again.
    void key_repeats(Key key);
    void key_up(Key key);
    void point(Point at);
    void button_down(Point at, int button = 1);
    void button_up(Point at, int button = 1);

    // --- These take the time until the next press. ---

    void press(Key key);
    // Key after key.
    void type(std::string_view text);
    // All at once, as from the clipboard or the keyboard of a phone.
    void insert(std::string text);
    // Long enough for the keyboard to repeat it.
    void hold(Key key, std::chrono::milliseconds time);
    void click(Point at, int button = 1);
    // Clicks on the topmost text that has this in it. Throws when there is none.
    void click(std::string_view text);
    void drag(Point from, Point to);
    // Turns the wheel; up is positive.
    void wheel(int steps);
    // Opens the menu, and in it the entry with this label: "INVENTORY".
    void open_menu(std::string_view label);
    void log_out();
    // With whatever else is in the hands: goes down and, a moment later, up.
    void press_with(const std::function<void()>& down, const std::function<void()>& up);

    // --- What is written on the screen now. Text that was made into a picture beforehand, as names on the map are,
    // isn't seen. ---

    struct Written {
        std::string text;
        Rect place;
    };
    // All texts on the screen, in the order of drawing.
    std::vector<Written> written();
    std::vector<std::string> texts();
    // The place of the topmost text that is exactly this, else of the topmost that has it in it.
    std::optional<Rect> place_of(std::string_view text);
    bool shows(std::string_view text) { return place_of(text).has_value(); }
    // Waits for this text, for some seconds at most. Says whether it came.
    bool awaits(std::string_view text);
    // Also takes the time to read it, as everybody does whom it surprises.
    bool reads(std::string_view text);
    Image picture();

protected:
    std::vector<Event> take_events();
    // Draws once more, without any time passing and without showing it.
    virtual void redraw() = 0;

private:
    struct Lift {
        Key key;
        Tick due;
    };
    std::chrono::milliseconds until_next_press();
    // Those that are due, and the one that is about to be pressed again.
    void lift(Tick now, Key pressed_anew = Key::none);
    void leave(Key key);
    // `written` comes only where there is a field to write into.
    void strike(Event stroke, std::string written);
    void use_pointer(Event::Kind kind, Point at, int button);

    std::vector<Event> events_;
    std::vector<Lift> lifts_; // of the keys that fingers are still on
    Random rhythm_{7};
    bool listens_ = false;
};

} // namespace qm
