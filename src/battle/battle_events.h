#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "battle/choice.h"
#include "battle/fight_end.h"

namespace qm {

class Battle;

// An action's effect on one of its targets. Of an action for all, each target is told for himself.
struct ActionSight {
    std::string actor_id, target_id;
    ActionType type;
    std::string effect; // "slash", "ice_shard": never empty, and never a path
};

// A number or a word that belongs over somebody.
struct Popup {
    enum class Kind { damage, mana, word };
    std::string over_id;
    Kind kind;
    std::int64_t amount = 0; // a damage below 0 is healing
    std::string word;
};

// What the picture of a fight is told. All else it reads from the `Battle`, and no rule waits for it.
class BattleEvents {
public:
    virtual ~BattleEvents() = default;

    // The fight is the server's: after its end it stands still, for whoever wants to show it a little longer. A new
    // one may begin without an end of the last.
    virtual void fight_begins(std::shared_ptr<Battle>) {}
    virtual void fight_ends(FightEnd) {}

    virtual void turn_begins(const std::string& /*actor_id*/) {}
    virtual void action_begins(const ActionSight&) {}
    virtual void pops_up(const Popup&) {}
    virtual void sounds(std::string_view /*name*/) {}
};

} // namespace qm
