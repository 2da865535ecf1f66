// The numbers of a fight, in one place with those of model/fight_limits.h, by which the server counts, too. What each
// status does stands in status_effects.cpp.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>

#include "base/clock.h"
#include "model/fight_limits.h"

namespace qm::balance {

// clang-format off
// Chances are in percent.
inline constexpr std::int64_t MISS = 4, MISS_WHEN_BLIND = 50, MORE_MISS_IN_SANDSTORM = 25;
inline constexpr std::int64_t DODGE = 3, MOST_DODGE = 25;         // and one more for each point of SPD above the actor's
inline constexpr std::int64_t BOSS_RESISTS = 50;                  // what would cost him a turn
inline constexpr std::int64_t FLEE = 50, FLEE_PER_SPD = 2, LEAST_FLEE = 20, MOST_FLEE = 95;
inline constexpr std::int64_t MONSTER_HEALS = 50;
inline constexpr std::int64_t MONSTER_USES_ABILITY = 35, BOSS_USES_ABILITY = 55;

inline constexpr std::int64_t WORTH_HEALING = 40;                 // below so many percent of his hit points
inline constexpr std::int64_t DEFENCE_PER_BARRIER = 10;
inline constexpr std::int64_t MOST_BOOST = 3;                     // boost points for one action
inline constexpr double       BOOST_GAIN = 0.5;                   // for each boost point
inline constexpr std::int64_t BOSS_SUFFERS_ONE_IN = 4;
inline constexpr std::int64_t MOST_BLEEDING_WOUNDS = 5;

inline constexpr std::chrono::milliseconds
    TRANSITION         = 400ms,  // from the map into the fight
    ENEMY_ACTION_DELAY = 1500ms,
    BETWEEN_HOWLS      = 6s,
    SILENT_MEMBER      = 20s,    // then his turn passes, when others wait for it
    AWAY_MEMBER        = 5s,     // then passes the turn of who has pressed no key since his last one
    LAST_SECONDS       = 10s,    // so long before his turn passes, he is told
    QUIET_FIGHT        = 7s,     // then a follower asks whether he is still in the party
    SAME_REPORT        = 1500ms, // two reports without an id that say the same within this time are one
    LINE_IS_READ       = 2s,     // then the menu may say whose turn it is
    LINE_IS_SEEN       = 1s,     // what is said sooner stands behind it, not in its place
    DEATH_FADE         = 800ms,
    VICTORY_REPEAT     = 2s,
    SHORTEST_RECAP     = 650ms,
    START_PATIENCE     = 5s,
    SECOND_THOUGHT     = 10s;    // whoever leaves a fight has to say so twice within this time
// clang-format on

// No fight comes near this limit either.
inline constexpr std::int64_t MOST_COUNT = 1'000'000; // stats, wounds, barriers
inline constexpr std::int64_t MOST_TURNS = 20;        // of a status, which may outlast its fight; the longest has 5

} // namespace qm::balance
