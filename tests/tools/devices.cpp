/*
 * Plays a gamepad, fingers and window events into SDL, so that the client meets them through its
 * normal event path. The controller keeps a virtual joystick whose state is set, while fingers and
 * most window changes are pushed as finished events. Each of them then lets the shared Hands run a
 * frame, in which the client can take the input up. Calls therefore act in the order they are
 * made, and time passes between them.
 */
#include "tools/devices.h"

#include <SDL2/SDL.h>

#include <stdexcept>

#include "app/client_context.h"
#include "base/text.h"

namespace qm {
namespace {

// Axes 0 to 3 belong to the sticks, two for each side, so the triggers take 4 and 5, the last of
// the six.
constexpr int LEFT_TRIGGER = 4;

// 1 becomes 32768, one more than a Sint16 holds, so it is clamped to 32767; -1 fits exactly as
// -32768.
Sint16 raw(float value) { return Sint16(std::clamp(value * 32768, -32768.0f, 32767.0f)); }

} // namespace

// ---- A controller ---------------------------------------------------------------------------------------------------

Controller::Controller(Hands& hands, const std::string& joystick_name) : hands_(hands) {
    hands_.listen_to_window();
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"); // a hidden window never has the focus
    // The name decides more than the label: with one, SDL is told of an unknown type with a hat,
    // without one of a game controller that has none.
    const bool plain = !joystick_name.empty();
    SDL_VirtualJoystickDesc wanted{};
    wanted.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    wanted.type = Uint16(plain ? SDL_JOYSTICK_TYPE_UNKNOWN : SDL_JOYSTICK_TYPE_GAMECONTROLLER);
    wanted.naxes = 6;
    wanted.nbuttons = 15;
    wanted.nhats = plain ? 1 : 0;
    wanted.name = plain ? joystick_name.c_str() : nullptr;
    // Attaching gives a device index, which is what opening takes. A failed attach gives -1, which
    // can't be opened either, so one check covers both.
    joystick_ = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&wanted));
    if (!joystick_) throw std::runtime_error(SDL_GetError());
    // A trigger at rest is at the low end of its axis, and 0 would be half pressed. This takes a
    // frame for each side.
    for (const Side side : {left_side, right_side}) trigger(side, 0);
}

// Detaching wants a device index, which can shift as devices come and go. So the lasting instance
// id is read before closing, and the index is looked up by it.
Controller::~Controller() {
    const SDL_JoystickID id = SDL_JoystickInstanceID(joystick_);
    SDL_JoystickClose(joystick_);
    for (int index = 0; index < SDL_NumJoysticks(); ++index) {
        if (SDL_JoystickGetDeviceInstanceID(index) == id) SDL_JoystickDetachVirtual(index);
    }
}

// The button stays as set until another call changes it.
void Controller::hold(int button, bool held) {
    SDL_JoystickSetVirtualButton(joystick_, button, held ? SDL_PRESSED : SDL_RELEASED);
    hands_.frame();
}

void Controller::press(int button) {
    hands_.press_with([&] { hold(button); }, [&] { hold(button, false); });
}

// Both axes are set before the frame, so a diagonal push arrives as one movement. The left stick
// has axes 0 and 1, the right one 2 and 3.
void Controller::stick(Side side, float across, float along) {
    SDL_JoystickSetVirtualAxis(joystick_, 2 * side, raw(across));
    SDL_JoystickSetVirtualAxis(joystick_, 2 * side + 1, raw(along));
    hands_.frame();
}

// Stretches 0 to 1 over the whole axis: 0 gives -32768, 0.5 gives 0 and 1 gives 32767.
void Controller::trigger(Side side, float amount) {
    SDL_JoystickSetVirtualAxis(joystick_, LEFT_TRIGGER + side, raw(2 * amount - 1));
    hands_.frame();
}

// Only the signs count, and the directions are joined as bits: (1, -1) is right and up, (0, 0)
// lets go. Needs a controller made with a name, as others have no hat.
void Controller::hat(int across, int along) {
    const int position = (across < 0 ? SDL_HAT_LEFT : 0) | (across > 0 ? SDL_HAT_RIGHT : 0) |
                         (along < 0 ? SDL_HAT_UP : 0) | (along > 0 ? SDL_HAT_DOWN : 0);
    SDL_JoystickSetVirtualHat(joystick_, 0, Uint8(position));
    hands_.frame();
}

// ---- Fingers --------------------------------------------------------------------------------------------------------

Touchscreen::Touchscreen(Hands& hands) : hands_(hands) { hands_.listen_to_window(); }

// SDL wants finger places as fractions of the window. The 0.7 aims inside the pixel, so that
// rounding down leads back to it: x = 10 of 320 is sent as 10.7 / 320, where a bare 10 / 320 might
// come back as 9.99.
void Touchscreen::push(unsigned type, int finger, Point at) {
    const Size picture = hands_.context().window.canvas().size();
    SDL_Event event{};
    event.type = type;
    event.tfinger.fingerId = finger;
    event.tfinger.x = (float(at.x) + 0.7f) / float(picture.w);
    event.tfinger.y = (float(at.y) + 0.7f) / float(picture.h);
    SDL_PushEvent(&event);
    hands_.frame();
}

void Touchscreen::down(int finger, Point at) { push(SDL_FINGERDOWN, finger, at); }
void Touchscreen::move(int finger, Point to) { push(SDL_FINGERMOTION, finger, to); }
void Touchscreen::up(int finger, Point at) { push(SDL_FINGERUP, finger, at); }

void Touchscreen::tap(Point at) {
    // Differs from fingers 1 and 2 of a pinch, so a tap isn't mistaken for either.
    constexpr int TAPPING = 99;
    hands_.press_with([&] { down(TAPPING, at); }, [&] { up(TAPPING, at); });
}

void Touchscreen::tap(std::string_view text) {
    const std::optional<Rect> place = hands_.place_of(text);
    if (!place) throw std::runtime_error(fmt::format("\"{}\" isn't among: {}", text, join(hands_.texts(), " | ")));
    tap(place->centre());
}

// Each of the six steps has its own frame, so the client also sees the moment when finger 1 has
// moved and finger 2 has not.
void Touchscreen::pinch(const Rect& from, const Rect& to) {
    down(1, from.at());
    down(2, {from.right(), from.bottom()});
    move(1, to.at());
    move(2, {to.right(), to.bottom()});
    up(1, to.at());
    up(2, {to.right(), to.bottom()});
}

// SDL_TRUE is the answer while the hint is unset, which matches SDL's own default.
bool fingers_become_the_mouse() { return SDL_GetHintBoolean(SDL_HINT_TOUCH_MOUSE_EVENTS, SDL_TRUE); }

// ---- The window -----------------------------------------------------------------------------------------------------

void change_window(Hands& hands, WindowChange change) {
    hands.listen_to_window();
    const auto push = [](Uint32 type, SDL_WindowEventID what = SDL_WINDOWEVENT_NONE) {
        SDL_Event event{};
        event.type = type;
        event.window.event = Uint8(what);
        SDL_PushEvent(&event);
    };
    // Going to the background and coming back are two events each, in SDL's order, and both are
    // queued before the one frame below.
    switch (change) {
        case WindowChange::background:
            push(SDL_APP_WILLENTERBACKGROUND);
            push(SDL_APP_DIDENTERBACKGROUND);
            break;
        case WindowChange::foreground:
            push(SDL_APP_WILLENTERFOREGROUND);
            push(SDL_APP_DIDENTERFOREGROUND);
            break;
        case WindowChange::focus_lost:
            push(SDL_WINDOWEVENT, SDL_WINDOWEVENT_FOCUS_LOST);
            break;
        case WindowChange::close:
            push(SDL_WINDOWEVENT, SDL_WINDOWEVENT_CLOSE);
            break;
        case WindowChange::quit:
            push(SDL_QUIT);
            break;
    }
    hands.frame();
}

void resize_window(Hands& hands, Size size) {
    hands.listen_to_window();
    hands.context().window.set_size(size);
    hands.frame();
}

} // namespace qm
