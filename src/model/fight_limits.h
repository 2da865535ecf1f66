// How large a fight can be. The leader's client lets nobody beyond these limits in, and the server pays for nobody
// beyond them, so both programs count by them.
#pragma once

#include <cstddef>
#include <cstdint>

namespace qm::balance {

// Beyond that a howl calls nobody.
inline constexpr std::size_t MOST_LIVING_ENEMIES = 6;

// No fight comes near these. They keep sums and products within a whole number, and lists short, whatever a packet
// claims.
inline constexpr std::int64_t MOST_POINTS = 1'000'000'000; // hit points, mana, damage, gold
inline constexpr std::size_t MOST_FIGHTERS = 50;           // on one side
inline constexpr std::size_t LONGEST_NAME = 100;

} // namespace qm::balance
