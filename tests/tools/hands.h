#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "engine/image.h"
#include "engine/input.h"

namespace qm {

struct ClientContext;

// A player's hands and eyes at a client in a window that nobody sees. Places are those of the picture, whatever the
// size of the window.
class Hands {
public:
    virtual ~Hands() = default;
    virtual ClientContext& context() = 0;
    // Hands over what was done since the last frame, and draws.
    virtual void frame(std::chrono::milliseconds step = 16ms) = 0;

    // --- These wait for the next frame. ---

    void give(Event event) { events_.push_back(std::move(event)); }
    // From now on each frame also gets what the window reports: see devices.h.
    void listen_to_window();
    void key_down(Key key, bool ctrl = false);
    // What a key that is held sends again and again.
    void key_repeats(Key key);
    void key_up(Key key);
    void point(Point at);
    void button_down(Point at, int button = 1);
    void button_up(Point at, int button = 1);

    // --- These take their frames, and wait until what has just opened takes a press. ---

    // Only waits until what has just opened takes a press. Who uses the calls above must see to it himself.
    void take_in();
    void press(Key key);
    void type(std::string text);
    void click(Point at, int button = 1);
    // Clicks on the topmost text that has this in it. Throws when there is none.
    void click(std::string_view text);
    void drag(Point from, Point to);
    // Turns the wheel; up is positive.
    void wheel(int steps);
    // Opens the menu, and in it the entry with this label: "INVENTORY".
    void open_menu(std::string_view label);
    void log_out();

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
    Image picture();
    // Whether what is new on the screen takes no press yet.
    virtual bool is_surprised();

protected:
    std::vector<Event> take_events();
    // Draws once more, without any time passing and without showing it.
    virtual void redraw() = 0;

private:
    void use_pointer(Event::Kind kind, Point at, int button);

    std::vector<Event> events_;
    bool listens_ = false;
};

} // namespace qm
