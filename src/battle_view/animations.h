#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/battle_events.h"
#include "engine/effects.h"

namespace qm::battle_view {

// The names under which an effect is looked for, the best one first.
std::vector<std::string> effect_candidates(std::string_view wanted);

// The slashes, spells and potions that play on their targets. None of them loops.
class Animations {
public:
    explicit Animations(EffectSheets& sheets);

    // Gives the name of the effect that plays, and an empty one when there is none.
    std::string play(const ActionSight& sight, bool by_enemy, Point centre, Tick now);
    void update(Tick now) { effects_.update(now); }
    void draw(Canvas& canvas, const EffectManager::Places& places) const { effects_.draw(canvas, places); }
    bool is_busy() const { return effects_.is_busy(); }

private:
    EffectManager effects_;
};

} // namespace qm::battle_view
