#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "model/ability.h"
#include "model/action_result.h"
#include "model/tally.h"

namespace qm {

// Points that stop statuses of one kind each; the fights fill and spend them.
struct Barriers {
    std::int64_t physical = 0, physical_max = 0;
    std::int64_t magic = 0, magic_max = 0;
    bool operator==(const Barriers&) const = default;
};

// Whoever can fight, be healed and be struck by a status: players and monsters alike. Abilities, items and fights know
// no more than this.
class Actor {
public:
    virtual ~Actor() = default;

    std::string name;
    std::int64_t hp = 0, max_hp = 0;
    std::int64_t mp = 0, max_mp = 0;
    // Level and class are 0 and empty for monsters, which have neither.
    std::int64_t level = 0;
    std::string jobclass;
    std::int64_t gold = 0;
    std::int64_t atk = 0; // monsters only
    Tally stats;          // "STR", "INT", "SPD", "LCK", "DEF", "MDEF", and whatever gear adds

    // Turns left of each status, under its canonical name ("sleep"), and the bleeding wounds as "bleed_stacks".
    Tally statuses{{"sleep", 0}, {"stun", 0}, {"blind", 0}, {"poison", 0}};
    std::vector<std::string> taunt_target_ids; // whom a taunted actor must attack, the first one first
    std::int64_t shadowstep_turns = 0;
    Tally shadowstep_bonus;

    Barriers barriers;
    std::int64_t shield = 0, shield_max = 0;
    std::int64_t broken_turns = 0;
    std::vector<std::string> weaknesses;
    std::set<std::string> known_weaknesses;

    std::vector<AbilityPtr> magic;
    std::vector<AbilityPtr> skills;

    // What the fights remember of an actor for single abilities.
    std::int64_t howl_cooldown = 0;
    bool atk_buffed = false;
    bool steal_taken = false;

    // The user name of a player, the id of a monster.
    virtual const std::string& player_id() const = 0;
    // The plain attack. Whether it meets its target has been decided before; here it always does.
    virtual ActionResult attack(Actor& target, Random& random) = 0;
    // Gives back all skill points. Nothing for who has no skill tree.
    virtual std::optional<ActionResult> respec_skill_tree() { return std::nullopt; }

    bool is_alive() const { return hp > 0; }
    bool has_status(std::string_view status) const { return statuses.get(status) > 0; }

protected:
    Actor() = default;
    Actor(const Actor&) = default;
    Actor& operator=(const Actor&) = default;
};

} // namespace qm
