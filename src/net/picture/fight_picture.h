#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "characters/monster.h"
#include "model/patience.h"

namespace qm {

class Battle;

// The local player's fight, and what comes right before and after it. It exists from the packet that starts it,
// whatever the screen shows.
struct FightPicture {
    std::shared_ptr<Battle> battle;

    std::optional<Tick> asked;      // when this client asked for a fight that hasn't begun yet
    std::vector<Monster> reserves;  // whom a howl may call into the fight
    std::vector<Monster> announced; // the enemies, which come before the start
    std::string last_id;            // no fight begins twice

    Say say;                                      // what say he had in his last fights
    std::vector<json::object> pending_levelup_fx; // they wait until the recap has closed
    bool awaits_revival = false;                  // after a defeat

    bool is_on() const { return battle || asked; }
};

} // namespace qm
