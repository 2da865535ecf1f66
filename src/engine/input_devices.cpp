/*
 * Translates SDL's events into the game's own and opens or closes controllers as they come and go.
 * Everything enters through translate, which hands the event to a small function that fills in an
 * Event, or returns nothing. Controllers whose layout SDL knows are kept in pads_, other joysticks
 * in joysticks_, both by SDL's instance id. The second map also decides whether raw joystick
 * events get through, so a plain joystick is heard only after its added event has been translated.
 */
#include "engine/input_devices.h"

#include <SDL2/SDL.h>

#include <algorithm>

namespace qm {

// Keys are converted by a plain cast, so the numbers must equal SDL's. Checking the end of a run
// also guards what is counted up before it: a name inserted between f1 and f12 would shift f12 and
// stop the build.
static_assert(int(Key::caps_lock) == SDLK_CAPSLOCK && int(Key::f12) == SDLK_F12 && int(Key::insert) == SDLK_INSERT &&
              int(Key::page_up) == SDLK_PAGEUP && int(Key::end) == SDLK_END && int(Key::up) == SDLK_UP &&
              int(Key::keypad_divide) == SDLK_KP_DIVIDE && int(Key::keypad_0) == SDLK_KP_0 &&
              int(Key::right_meta) == SDLK_RGUI && int(Key::app_back) == SDLK_AC_BACK);

std::string key_name(Key key) { return SDL_GetKeyName(SDL_Keycode(key)); }
// SDL wants a string that ends with a zero, which a string_view doesn't promise, hence the copy.
// For an unknown name SDL returns 0, which is Key::none.
Key key_named(std::string_view name) { return Key(SDL_GetKeyFromName(std::string(name).c_str())); }

namespace {

Event with(Event::Kind kind) {
    Event event;
    event.kind = kind;
    return event;
}

Event key_event(const SDL_KeyboardEvent& from) {
    Event event = with(from.type == SDL_KEYDOWN ? Event::Kind::key_down : Event::Kind::key_up);
    // This is the key's meaning in the player's layout, not its place on the keyboard.
    event.key = Key(from.keysym.sym);
    event.repeated = from.repeat != 0;
    // The masks cover the left and the right key alike, and the state is the one stored with this
    // key event.
    event.shift = (from.keysym.mod & KMOD_SHIFT) != 0;
    event.ctrl = (from.keysym.mod & KMOD_CTRL) != 0;
    event.alt = (from.keysym.mod & KMOD_ALT) != 0;
    event.meta = (from.keysym.mod & KMOD_GUI) != 0;
    return event;
}

Event mouse_event(Event::Kind kind, int x, int y, int button = 0) {
    Event event = with(kind);
    event.at = {x, y};
    event.button = button;
    return event;
}

Event wheel_event(const SDL_MouseWheelEvent& from) {
    // A flipped wheel reports the opposite sign, so it is turned back: a y of 1 becomes -1.
    const int turned = from.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
    Event event = mouse_event(Event::Kind::wheel, from.mouseX, from.mouseY);
    event.steps = {from.x * turned, from.y * turned};
    // SDL's wheel event carries no modifiers, so the present state is asked for. Only shift is
    // filled in here.
    event.shift = (SDL_GetModState() & KMOD_SHIFT) != 0;
    return event;
}

Event finger_event(Event::Kind kind, const SDL_TouchFingerEvent& from, Size window) {
    const auto pixel = [](float part, int length) {
        // SDL gives a finger's place as a part of the window from 0 to 1. In a width of 800, 0.5
        // becomes 400, while 1.0 would be 800 and is held at 799, the last pixel. Limiting the
        // part before the cast keeps the number within an int.
        return part > 0 ? std::min(int(std::min(part, 1.0f) * float(length)), length - 1) : 0;
    };
    Event event = mouse_event(kind, pixel(from.x, window.w), pixel(from.y, window.h));
    event.device = from.fingerId;
    return event;
}

Event pad_event(Event::Kind kind, std::int32_t id, int button, bool plain) {
    Event event = with(kind);
    event.device = id;
    event.button = button;
    event.plain_pad = plain;
    return event;
}

Event axis_event(std::int32_t id, int axis, int value, bool plain) {
    Event event = pad_event(Event::Kind::pad_axis, id, 0, plain);
    event.axis = axis;
    // SDL's axes run from -32,768 to 32,767. Divided by 32,767 the lowest value falls just below
    // -1, so it is cut there.
    event.value = std::max(-1.0f, float(value) / 32767);
    return event;
}

Event text_event(Event::Kind kind, const char* text) {
    Event event = with(kind);
    // Copies the characters, since SDL's event holds them only as long as it lives itself.
    event.text = text;
    return event;
}

std::optional<Event> window_event(const SDL_WindowEvent& from) {
    switch (from.event) {
        case SDL_WINDOWEVENT_CLOSE:
            return with(Event::Kind::close_window);
        // SDL sends this for every change of size, also for one the program made, whereas
        // SDL_WINDOWEVENT_RESIZED follows only some of them. Handling both would report one change
        // twice.
        case SDL_WINDOWEVENT_SIZE_CHANGED:
            return with(Event::Kind::resized);
        case SDL_WINDOWEVENT_RESTORED:
        case SDL_WINDOWEVENT_SHOWN:
            return with(Event::Kind::shown);
        case SDL_WINDOWEVENT_FOCUS_GAINED:
            return with(Event::Kind::focus_gained);
        case SDL_WINDOWEVENT_FOCUS_LOST:
            return with(Event::Kind::focus_lost);
        default:
            return std::nullopt;
    }
}

} // namespace

InputDevices::InputDevices() {
    // Devices that are plugged in already are reported as added. Without any support for them the game has its keys.
    SDL_InitSubSystem(SDL_INIT_JOYSTICK | SDL_INIT_GAMECONTROLLER);
}

InputDevices::~InputDevices() {
    // The handles must be closed while the subsystems still run, so quitting comes last.
    for (const auto& [id, pad] : pads_) SDL_GameControllerClose(pad);
    for (const auto& [id, joystick] : joysticks_) SDL_JoystickClose(joystick);
    SDL_QuitSubSystem(SDL_INIT_JOYSTICK | SDL_INIT_GAMECONTROLLER);
}

// SDL's added events carry a device index, which may change when devices come or go. Later events
// carry the instance id, so that is what the maps and the game's events use.
std::optional<Event> InputDevices::add_pad(int index, bool plain) {
    if (plain && SDL_IsGameController(index)) return std::nullopt; // reported once more as what it is
    SDL_GameController* pad = plain ? nullptr : SDL_GameControllerOpen(index);
    SDL_Joystick* joystick = plain ? SDL_JoystickOpen(index) : SDL_GameControllerGetJoystick(pad);
    if (!joystick) return std::nullopt;
    const std::int32_t id = SDL_JoystickInstanceID(joystick);
    // An id that is there already keeps its old handle, as emplace doesn't replace it. Closing
    // then only takes back the extra opening, and the stored handle stays usable.
    const bool is_new = plain ? joysticks_.emplace(id, joystick).second : pads_.emplace(id, pad).second;
    if (!is_new) { // opening it again only counted one more user
        if (plain) {
            SDL_JoystickClose(joystick);
        } else {
            SDL_GameControllerClose(pad);
        }
        return std::nullopt;
    }
    Event event = pad_event(Event::Kind::pad_added, id, 0, plain);
    const char* name = SDL_JoystickName(joystick);
    // SDL may have no name for a device, and a string can't be made from null.
    event.text = name ? name : "Unknown";
    return event;
}

std::optional<Event> InputDevices::remove_pad(std::int32_t id, bool plain) {
    if (plain) {
        const auto joystick = joysticks_.find(id);
        // SDL reports the removal of a known controller as that of a joystick too. Its id isn't in
        // this map, so the game hears of it once.
        if (joystick == joysticks_.end()) return std::nullopt;
        SDL_JoystickClose(joystick->second);
        joysticks_.erase(joystick);
    } else {
        const auto pad = pads_.find(id);
        if (pad == pads_.end()) return std::nullopt;
        SDL_GameControllerClose(pad->second);
        pads_.erase(pad);
    }
    return pad_event(Event::Kind::pad_removed, id, 0, plain);
}

std::optional<Event> InputDevices::translate(const SDL_Event& e, Size window) {
    using Kind = Event::Kind;
    switch (e.type) {
        case SDL_QUIT:
            return with(Kind::quit);
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            return key_event(e.key);
        case SDL_TEXTINPUT:
            return text_event(Kind::text, e.text.text);
        case SDL_TEXTEDITING:
            return text_event(Kind::text_editing, e.edit.text);
        case SDL_MOUSEBUTTONDOWN:
            return mouse_event(Kind::mouse_down, e.button.x, e.button.y, e.button.button);
        case SDL_MOUSEBUTTONUP:
            return mouse_event(Kind::mouse_up, e.button.x, e.button.y, e.button.button);
        case SDL_MOUSEMOTION:
            return mouse_event(Kind::mouse_move, e.motion.x, e.motion.y);
        case SDL_MOUSEWHEEL:
            return wheel_event(e.wheel);
        case SDL_FINGERDOWN:
            return finger_event(Kind::finger_down, e.tfinger, window);
        case SDL_FINGERMOTION:
            return finger_event(Kind::finger_move, e.tfinger, window);
        case SDL_FINGERUP:
            return finger_event(Kind::finger_up, e.tfinger, window);
        case SDL_WINDOWEVENT:
            return window_event(e.window);
        // Both stages give the same event, so the game may be told twice for one change and has to
        // bear the repetition.
        case SDL_APP_WILLENTERBACKGROUND:
        case SDL_APP_DIDENTERBACKGROUND:
            return with(Kind::to_background);
        case SDL_APP_WILLENTERFOREGROUND:
        case SDL_APP_DIDENTERFOREGROUND:
            return with(Kind::to_foreground);
        case SDL_CONTROLLERDEVICEADDED:
            return add_pad(e.cdevice.which, false);
        case SDL_CONTROLLERDEVICEREMOVED:
            return remove_pad(e.cdevice.which, false);
        case SDL_CONTROLLERBUTTONDOWN:
            return pad_event(Kind::pad_down, e.cbutton.which, e.cbutton.button, false);
        case SDL_CONTROLLERBUTTONUP:
            return pad_event(Kind::pad_up, e.cbutton.which, e.cbutton.button, false);
        case SDL_CONTROLLERAXISMOTION:
            return axis_event(e.caxis.which, e.caxis.axis, e.caxis.value, false);
        case SDL_JOYDEVICEADDED:
            return add_pad(e.jdevice.which, true);
        case SDL_JOYDEVICEREMOVED:
            return remove_pad(e.jdevice.which, true);
        default:
            break;
    }
    // Known controllers report everything twice, and the second time with their maker's numbers.
    const bool is_plain =
        (e.type >= SDL_JOYAXISMOTION && e.type <= SDL_JOYBUTTONUP) && joysticks_.contains(e.jbutton.which);
    // The raw joystick events in this range hold the device id in the same place, so reading it
    // through jbutton works for axes and hats as well.
    if (!is_plain) return std::nullopt;
    if (e.type == SDL_JOYAXISMOTION) return axis_event(e.jaxis.which, e.jaxis.axis, e.jaxis.value, true);
    if (e.type == SDL_JOYHATMOTION) {
        Event event = pad_event(Kind::pad_hat, e.jhat.which, e.jhat.hat, true);
        const auto is = [&](int direction) { return int((e.jhat.value & direction) != 0); };
        // The hat's value has one bit per direction: right and up together give {1, 1}, left alone
        // {-1, 0}, and a released hat {0, 0}.
        event.steps = {is(SDL_HAT_RIGHT) - is(SDL_HAT_LEFT), is(SDL_HAT_UP) - is(SDL_HAT_DOWN)};
        return event;
    }
    if (e.type == SDL_JOYBUTTONDOWN) return pad_event(Kind::pad_down, e.jbutton.which, e.jbutton.button, true);
    if (e.type == SDL_JOYBUTTONUP) return pad_event(Kind::pad_up, e.jbutton.which, e.jbutton.button, true);
    // What is left here is the motion of a joystick's trackball.
    return std::nullopt;
}

} // namespace qm
