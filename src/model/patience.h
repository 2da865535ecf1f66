// For how long friends wait for one another around a fight. Both programs count it.
#pragma once

#include <chrono>

namespace qm {

// In company a recap closes by itself then.
inline constexpr std::chrono::seconds LONGEST_RECAP{20};
// A fight in which nothing has happened for so long holds nobody but its leader.
inline constexpr std::chrono::seconds STANDSTILL{30};

} // namespace qm
