// For how long friends wait for one another around a fight. Both programs count it.
#pragma once

#include <chrono>

namespace qm {

// In company the recap of a fight closes by itself after this time.
inline constexpr std::chrono::seconds LONGEST_RECAP{20};
// A fight in which nothing has happened for this time holds nobody but its leader.
inline constexpr std::chrono::seconds STANDSTILL{30};

} // namespace qm
