#pragma once

#include <cstdint>

namespace qm {

// How long a beaten boss stays away from his tile, for everybody.
inline constexpr std::int64_t BOSS_COOLDOWN_MS = 300'000;

} // namespace qm
