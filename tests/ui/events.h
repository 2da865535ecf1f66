// What a player does, made up for a test.
#pragma once

#include "engine/input.h"

namespace qm {

inline Event key(Event::Kind kind, Key which) {
    Event event;
    event.kind = kind;
    event.key = which;
    return event;
}

inline Event wheel(int steps) {
    Event event;
    event.kind = Event::Kind::wheel;
    event.steps = {0, steps};
    return event;
}

} // namespace qm
