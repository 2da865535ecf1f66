// The status effects: what they are called, how long they last, and how they come and go.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/action_result.h"
#include "model/actor.h"

namespace qm {

struct StatusInfo {
    std::string_view key;       // the name in an AppliedStatus
    std::string_view canonical; // the name in Actor::statuses
    std::int64_t turns;         // when an ability gives no number
    // Every record names the common ones, and their pictures follow who has them. The others come of the elements.
    bool is_common;
    // How descriptions write it, up to the first empty one. The first word that occurs is the one whose "for N turns"
    // counts.
    std::array<std::string_view, 3> words;
};

// In the order in which an ability's statuses are listed.
std::span<const StatusInfo> status_table();

// What "removes all debuffs" removes: every status of the table, and "slow", "fury" and "death".
std::span<const std::string_view> negative_statuses();

// The name under which Actor::statuses counts a status: "Stunned" is "stun", "plasma-burst" is "plasma_burst".
std::string canonical_status_name(std::string_view name);

// Counters as packets and records carry them: each under this prefix and its name.
inline constexpr std::string_view STATUS_PREFIX = "status_";
void put_statuses(json::object& fields, const Tally& statuses);

// Never shortens a running status; only bleeding wounds add up.
void apply_status(Actor& actor, const AppliedStatus& status);

// Takes statuses away. Returns the canonical names of those that were there, each once.
std::vector<std::string> clear_statuses(Actor& actor, std::span<const std::string> names);

} // namespace qm
