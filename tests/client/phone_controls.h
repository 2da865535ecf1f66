// Where the round buttons of a guest's screen are now, as long as nothing was pinched.
#pragma once

#include <stdexcept>

#include "panels/touch/touch_layout.h"
#include "play/play.h"
#include "tools/playground.h"

namespace qm {

inline TouchLayout controls_of(Guest& guest) {
    const Play& play = guest.play();
    return TouchLayout({.screen = play.layout.screen,
                        .ui_scale = std::min(play.ui_scale, 1.75),
                        .menu_open = guest.shows("LOGOUT"),
                        .bar_top = play.layout.bar_top});
}

inline Point place_of(Guest& guest, TouchButton name) {
    const TouchLayout layout = controls_of(guest);
    for (const auto* buttons : {&layout.dpad, &layout.face, &layout.utility}) {
        for (const RoundButton& one : *buttons) {
            if (one.name == name) return one.centre;
        }
    }
    throw std::runtime_error("there is no such button");
}

} // namespace qm
