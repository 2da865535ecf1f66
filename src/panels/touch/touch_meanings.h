#pragma once

#include "engine/input.h"
#include "panels/touch/touch_layout.h"

namespace qm {

// What a button on the screen stands for. Each button is some key, so no panel need know of them.
struct TouchMeaning {
    Key key = Key::none;
    bool only_its_action = false; // what the key asks for on the map, and nothing that a panel might make of it
};

enum class TouchPlace { fight, menu, elsewhere };
TouchMeaning meaning_of(TouchButton button, TouchPlace place);

} // namespace qm
