#pragma once

#include <cmath>
#include <cstdint>

#include "battle/battle.h"
#include "battle_view/cast.h"
#include "battle_view/layout.h"
#include "engine/canvas.h"
#include "engine/font.h"

namespace qm {
class EffectSheets;
}

namespace qm::battle_view {

class Animations;
class Popups;

// What each stage of one frame looks at.
struct Frame {
    Canvas& canvas;
    const Battle& battle;
    const Layout& layout;
    const Cast& cast;
    const Animations& animations;
    const Popups& popups;

    const Font &font, &panel_font;
    EffectSheets& effects;
    const Image &backdrop, &arrow; // the arrow points left
    double shadows;                // their strength
    Tick now;
    std::int64_t ms;   // `now` in milliseconds
    bool shows_arrows; // they blink

    // nullptr while the last blow is still to be seen.
    const Recap* recap() const {
        const Recap* recap = battle.recap();
        return recap && now >= recap->shown ? recap : nullptr;
    }

    // Swings between 0 and 1, once in 2 pi times so many milliseconds.
    double pulse(double slowness, double phase = 0) const {
        return 0.5 + 0.5 * std::sin(double(ms) / slowness + phase);
    }

    // Calls `visit(fighter, figure)` for the enemies, and then for the party.
    template <class Visit>
    void for_everybody(Visit visit) const {
        for (const auto* side : {&battle.fighters().enemies(), &battle.fighters().members()}) {
            for (const Fighter& fighter : *side) {
                if (const Figure* figure = cast.find(fighter.id())) visit(fighter, *figure);
            }
        }
    }
};

// The edge around the letters of what stands over a fighter.
inline constexpr Rgb LABEL_EDGE{8, 12, 24};

} // namespace qm::battle_view
