// Who is best at what. The server ranks every character that it has; a client without its answer ranks those it knows.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "base/json.h"
#include "rules/professions.h"

namespace qm {

inline constexpr std::size_t TOP_N = 100;

// As much of a character as the lists show. Its size has an end, whatever his record holds.
struct LeaderboardEntry {
    std::string player_id, name, jobclass;
    std::int64_t level = 1;
    std::int64_t exp = 0; // within the level
    std::int64_t total_exp = 0;
    std::int64_t time_played = 0; // seconds
    std::int64_t kills = 0, deaths = 0;
    std::array<Profession, SKILLS.size()> professions; // in the order of SKILLS
};

// From a stored record or a character's snapshot. What is missing or unreadable counts as a beginner's.
LeaderboardEntry snapshot_player(const json::object& record);
json::object to_json(const LeaderboardEntry& entry);

// The best TOP_N under "levels", "exp", "kills", "deaths" and "time_played", and under "professions" for each of the
// seven. Equals stay in the order in which they are given. Without anybody, "professions" is empty too.
json::object compute_leaderboard(std::span<const LeaderboardEntry* const> players, json::storage_ptr storage = {});

} // namespace qm
