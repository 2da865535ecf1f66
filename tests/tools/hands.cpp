/*
 * Turns what a player does into input events, which gather in `events_` until a frame fetches them
 * with `take_events`. The plain calls such as `key_down` just add events; those at the pace of a
 * hand also let time pass, and it is `pass` and `frame` of the derived class that bring the client
 * forward. A pressed key waits in `lifts_` for its release, which later frames send. To read the
 * screen, it draws once more and listens to the texts that the canvas is given.
 */
#include "tools/hands.h"

#include <stdexcept>

#include "app/client_context.h"
#include "base/text.h"

namespace qm {

using Kind = Event::Kind;
namespace {

constexpr std::chrono::milliseconds KEY_STAYS_DOWN = 130ms, FINGER_STAYS_DOWN = 70ms;
constexpr std::chrono::milliseconds REPEATS_AFTER = 400ms, REPEATS_EVERY = 33ms; // of a keyboard
constexpr std::chrono::milliseconds LONGEST_WAIT = 10s, GLANCE = 50ms, READING = 400ms;

// A key is called by what it writes without Shift.
Key key_of(char letter) { return Key(letter >= 'A' && letter <= 'Z' ? letter - 'A' + 'a' : letter); }
bool writes(Key key) { return key >= Key::space && key < Key::del; }

} // namespace

// ---- Events ---------------------------------------------------------------------------------------------------------

std::vector<Event> Hands::take_events() {
    // Releases come due by the clock and join what was given since the last frame; what the window
    // reports follows after them.
    lift(context().clock.tick());
    if (listens_) {
        for (Event& event : context().window.events()) give(std::move(event));
    }
    return std::exchange(events_, {});
}

void Hands::lift(Tick now, Key pressed_anew) {
    std::erase_if(lifts_, [&](const Lift& one) {
        const bool is_due = one.due <= now || one.key == pressed_anew;
        if (is_due) key_up(one.key);
        return is_due;
    });
}

void Hands::listen_to_window() {
    // Only the first call throws away what has gathered; a second one must not lose input.
    if (!std::exchange(listens_, true)) context().window.events(); // those so far may be another client's
}

// The key goes first and its text after it. Whether there is a field is asked now, when the stroke
// is given, and not when a frame takes it.
void Hands::strike(Event stroke, std::string written) {
    give(std::move(stroke));
    if (!written.empty() && context().screens.text_field()) give({.kind = Kind::text, .text = std::move(written)});
}

void Hands::key_down(Key key, bool ctrl) {
    strike({.kind = Kind::key_down, .key = key, .ctrl = ctrl}, writes(key) && !ctrl ? std::string(1, char(key)) : "");
}
void Hands::key_repeats(Key key) {
    strike({.kind = Kind::key_down, .key = key, .repeated = true}, writes(key) ? std::string(1, char(key)) : "");
}
void Hands::key_up(Key key) { give({.kind = Kind::key_up, .key = key}); }

void Hands::use_pointer(Kind kind, Point at, int button) {
    // Takes the middle of the pixel as the window shows it. In a window twice as large, without
    // borders, (10, 10) becomes (21, 21).
    give({.kind = kind, .button = button, .at = context().window.viewport().to_window({at.x, at.y, 1, 1}).centre()});
}

void Hands::point(Point at) { use_pointer(Kind::mouse_move, at, 0); }
void Hands::button_down(Point at, int button) { use_pointer(Kind::mouse_down, at, button); }
void Hands::button_up(Point at, int button) { use_pointer(Kind::mouse_up, at, button); }

// ---- At the pace of a hand ------------------------------------------------------------------------------------------

std::chrono::milliseconds Hands::until_next_press() {
    return std::chrono::milliseconds(rhythm_.whole(pace.quickest.count(), pace.slowest.count()));
}

// The finger that pressed a key leaves it by itself, perhaps when the next one is down already.
void Hands::leave(Key key) {
    // With the quickest pace of 110 ms the next key goes down 20 ms before this one is up.
    lifts_.push_back({key, context().clock.tick() + KEY_STAYS_DOWN});
    pass(until_next_press());
}

void Hands::press(Key key) {
    // An empty time makes nothing due, so this releases just the same key, should it still be
    // down. Without it a double letter would go down twice with no release between.
    lift({}, key);
    key_down(key);
    leave(key);
}

void Hands::type(std::string_view text) {
    for (std::size_t place = 0; place < text.size();) {
        const std::size_t begin = place;
        next_character(text, place);
        const std::string letter(text.substr(begin, place - begin));
        // A character of several bytes has no key and is inserted as text instead.
        const Key key = letter.size() == 1 ? key_of(letter[0]) : Key::none;
        if (key == Key::none) {
            insert(letter);
            continue;
        }
        lift({}, key);
        // Shift is told by the letter differing from its key: "A" has the key "a". A sign such as
        // "!" is its own key and comes without Shift.
        strike({.kind = Kind::key_down, .key = key, .shift = Key(letter[0]) != key}, letter);
        leave(key);
    }
}

void Hands::insert(std::string text) {
    give({.kind = Kind::text, .text = std::move(text)});
    pass(until_next_press());
}

void Hands::hold(Key key, std::chrono::milliseconds time) {
    key_down(key);
    pass(std::min(time, REPEATS_AFTER));
    // One second leaves 600 ms after the first wait, which makes 19 repeats of 33 ms. Less than
    // 400 ms makes none.
    for (time -= REPEATS_AFTER; time > 0ms; time -= REPEATS_EVERY) {
        key_repeats(key);
        pass(REPEATS_EVERY);
    }
    key_up(key);
    pass(until_next_press());
}

void Hands::press_with(const std::function<void()>& down, const std::function<void()>& up) {
    const auto now = [this] { return context().clock.tick(); };
    // Measured from before the press, so the 70 ms that the finger is down are part of the
    // interval and don't lengthen it.
    const Tick next = now() + until_next_press();
    down();
    pass(FINGER_STAYS_DOWN);
    up();
    pass(std::max(1ms, std::chrono::duration_cast<std::chrono::milliseconds>(next - now())));
}

void Hands::click(Point at, int button) {
    point(at);
    // The client sees the pointer arrive in a frame of its own, before the button goes down.
    frame();
    press_with([&] { button_down(at, button); }, [&] { button_up(at, button); });
}

void Hands::click(std::string_view text) {
    const std::optional<Rect> place = place_of(text);
    if (!place) throw std::runtime_error(fmt::format("\"{}\" isn't among: {}", text, join(texts(), " | ")));
    click(place->centre());
}

void Hands::drag(Point from, Point to) {
    point(from);
    button_down(from);
    // Press, move and release need separate frames, so that the client sees the drag begin where
    // it was pressed.
    frame();
    point(to);
    frame();
    button_up(to);
    pass(until_next_press());
}

void Hands::wheel(int steps) {
    give({.kind = Kind::wheel, .steps = {0, steps}});
    frame();
}

void Hands::open_menu(std::string_view label) {
    press(Key('x'));
    click(label);
}

void Hands::log_out() {
    // By keys alone, which need no font: it is the last entry, and the cursor stops there.
    press(Key('x'));
    hold(Key::down, 1s);
    for (int i = 0; i < 2; ++i) press(Key::enter);
}

// ---- Eyes -----------------------------------------------------------------------------------------------------------

std::vector<Hands::Written> Hands::written() {
    std::vector<Written> all;
    Canvas& canvas = context().window.canvas();
    canvas.watch_text([&all](std::string_view text, const Rect& place) { all.push_back({std::string(text), place}); });
    redraw();
    // The listener holds a reference to `all`, so it has to go before this function ends.
    canvas.watch_text({});
    return all;
}

std::vector<std::string> Hands::texts() {
    std::vector<std::string> all;
    for (Written& one : written()) all.push_back(std::move(one.text));
    return all;
}

std::optional<Rect> Hands::place_of(std::string_view text) {
    std::optional<Rect> exact, within;
    for (const Written& one : written()) {
        // Later texts overwrite earlier ones, which leaves the topmost of each kind.
        if (contains(one.text, text)) (one.text == text ? exact : within) = one.place;
    }
    return exact ? exact : within;
}

bool Hands::awaits(std::string_view text) {
    std::chrono::milliseconds waited = 0ms;
    // Looks before it waits, so a text that is there already costs no time. At most 200 glances
    // follow.
    for (; !shows(text) && waited < LONGEST_WAIT; waited += GLANCE) pass(GLANCE);
    return waited < LONGEST_WAIT;
}

bool Hands::reads(std::string_view text) {
    const bool came = awaits(text);
    pass(READING);
    return came;
}

Image Hands::picture() {
    redraw();
    return context().window.present_and_capture();
}

} // namespace qm
