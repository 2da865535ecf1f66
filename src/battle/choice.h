#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/json.h"

namespace qm {

enum class ActionType { attack, spell, skill, item, pass };

std::string_view name_of(ActionType type);
// A name that nobody here knows is a pass.
ActionType action_type_named(std::string_view name);

// Whom an ability is for, read from its "target_group".
struct Reach {
    enum class Side { opponents, allies, anybody, self };
    Side side = Side::opponents;
    bool all = false;

    bool needs_target() const { return !all && side != Side::self; }
};
Reach reach_of(std::string_view target_group);

// What somebody wants to do with his turn.
struct Choice {
    ActionType type = ActionType::pass;
    std::string name;        // of the spell, skill or item
    std::string target_id;   // empty: whoever `target` means
    std::int64_t target = 0; // the target's place among those who can be aimed at
    std::int64_t boost = 0;
    std::string action_id;

    // For other clients, who have to show the choice without knowing the ability.
    std::string target_group, anim;
    std::int64_t cast_time = 0;

    // "Fireball", "attack"
    std::string label() const { return name.empty() ? std::string(name_of(type)) : name; }
};

json::object to_json(const Choice& choice);
Choice read_choice(const json::object& action);

// The effect that shows an action: the one it names, else "slash" for an attack, else its own name as in "ice_shard".
// The name comes from another player, and leads to a file: one that is more than words gives no effect.
std::string effect_name(std::string_view anim, ActionType type, std::string_view name);

} // namespace qm
