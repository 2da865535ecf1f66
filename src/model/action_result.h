#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

// A status put on somebody: its key in the status table, for how many turns, and stacks, which only bleed counts.
struct AppliedStatus {
    std::string name;
    std::int64_t duration = 1;
    std::int64_t stacks = 1;
    bool operator==(const AppliedStatus&) const = default;
};

struct BarrierBreak {
    std::int64_t physical = 0;
    std::int64_t magic = 0;
    bool operator==(const BarrierBreak&) const = default;
};

struct Theft {
    bool success = false;
    std::int64_t gold_delta = 0;
    std::string gold_target_id;  // who has the gold now
    std::int64_t gold_total = 0; // all the gold of gold_target_id by then
};

struct SkillTreeChange {
    std::string node; // empty after a reset of the whole tree
    std::int64_t rank = 0;
    std::int64_t points_left = 0;
};

// What an action did besides its text and its damage. The fights act on these facts and send them on.
struct ActionExtras {
    std::string special; // the first status inflicted
    std::int64_t duration = 0;
    std::vector<AppliedStatus> applied_statuses;
    std::vector<std::string> cleared_statuses;
    std::int64_t cast_time = 0;
    std::int64_t hit_count = 0;
    std::optional<BarrierBreak> barrier_break;
    bool workup_ability = false; // done by an ability of the catalogue
    std::optional<Theft> theft;
    std::int64_t shadowstep_turns = 0;
    std::optional<SkillTreeChange> skill_tree;
    std::int64_t level_up = 0; // the level reached
};

// The outcome of any action, in the field or in a fight: a line for the player, and a damage that is negative when hit
// points were restored. The fights may change the damage afterwards.
struct ActionResult {
    ActionResult(std::string line, std::int64_t dealt = 0, ActionExtras facts = {});

    std::string text;
    std::int64_t damage;
    ActionExtras extras;
};

// Only the extras that say something, under the names in which packets and log lines carry them.
json::object to_json(const ActionExtras& extras);

} // namespace qm
