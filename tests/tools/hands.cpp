#include "tools/hands.h"

#include <stdexcept>

#include "app/client_context.h"
#include "base/text.h"

namespace qm {

using Kind = Event::Kind;

std::vector<Event> Hands::take_events() {
    if (listens_) {
        for (Event& event : context().window.events()) give(std::move(event));
    }
    return std::exchange(events_, {});
}

void Hands::listen_to_window() {
    if (!std::exchange(listens_, true)) context().window.events(); // those so far may be another client's
}

void Hands::key_down(Key key, bool ctrl) { give({.kind = Kind::key_down, .key = key, .ctrl = ctrl}); }
void Hands::key_repeats(Key key) { give({.kind = Kind::key_down, .key = key, .repeated = true}); }
void Hands::key_up(Key key) { give({.kind = Kind::key_up, .key = key}); }

void Hands::use_pointer(Kind kind, Point at, int button) {
    give({.kind = kind, .button = button, .at = context().window.viewport().to_window({at.x, at.y, 1, 1}).centre()});
}

void Hands::point(Point at) { use_pointer(Kind::mouse_move, at, 0); }
void Hands::button_down(Point at, int button) { use_pointer(Kind::mouse_down, at, button); }
void Hands::button_up(Point at, int button) { use_pointer(Kind::mouse_up, at, button); }

bool Hands::is_surprised() { return context().screens.has_just_opened(); }

void Hands::take_in() {
    // Something that opens again and again isn't waited for.
    for (int looks = 0; is_surprised() && looks < 10; ++looks) frame(FirstMoment::LENGTH);
}

void Hands::press(Key key) {
    take_in();
    key_down(key);
    frame();
    key_up(key);
    frame();
}

void Hands::type(std::string text) {
    give({.kind = Kind::text, .text = std::move(text)});
    frame();
}

void Hands::click(Point at, int button) {
    take_in();
    point(at);
    button_down(at, button);
    frame();
    button_up(at, button);
    frame();
}

void Hands::click(std::string_view text) {
    const std::optional<Rect> place = place_of(text);
    if (!place) throw std::runtime_error(fmt::format("\"{}\" isn't among: {}", text, join(texts(), " | ")));
    click(place->centre());
}

void Hands::drag(Point from, Point to) {
    take_in();
    point(from);
    button_down(from);
    frame();
    point(to);
    frame();
    button_up(to);
    frame();
}

void Hands::open_menu(std::string_view label) {
    press(Key('x'));
    click(label);
}

void Hands::log_out() {
    // By keys alone, which need no font: it is the last entry, and the cursor stops there.
    press(Key('x'));
    for (int i = 0; i < 20; ++i) {
        key_down(Key::down);
        key_up(Key::down);
    }
    for (int i = 0; i < 2; ++i) press(Key::enter);
}

void Hands::wheel(int steps) {
    give({.kind = Kind::wheel, .steps = {0, steps}});
    frame();
}

std::vector<Hands::Written> Hands::written() {
    std::vector<Written> all;
    Canvas& canvas = context().window.canvas();
    canvas.watch_text([&all](std::string_view text, const Rect& place) { all.push_back({std::string(text), place}); });
    redraw();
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
        if (contains(one.text, text)) (one.text == text ? exact : within) = one.place;
    }
    return exact ? exact : within;
}

Image Hands::picture() {
    redraw();
    return context().window.present_and_capture();
}

} // namespace qm
