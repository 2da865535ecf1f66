#pragma once

#include <map>
#include <optional>

#include "engine/input.h"

union SDL_Event;
struct _SDL_GameController;
struct _SDL_Joystick;

namespace qm {

// Turns what SDL reports into the game's events, and keeps every game controller open that is plugged in.
class InputDevices {
public:
    InputDevices();
    ~InputDevices();
    InputDevices(const InputDevices&) = delete;
    InputDevices& operator=(const InputDevices&) = delete;

    // The game's event for one of SDL's; nothing for what the game has no use for.
    std::optional<Event> translate(const SDL_Event& event, Size window);

private:
    std::optional<Event> add_pad(int index, bool plain);
    std::optional<Event> remove_pad(std::int32_t id, bool plain);

    std::map<std::int32_t, _SDL_GameController*> pads_;
    std::map<std::int32_t, _SDL_Joystick*> joysticks_;
};

} // namespace qm
