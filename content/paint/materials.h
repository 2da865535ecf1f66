// What things are made of, put together from the palette's steps.
#pragma once

#include "paint/palette.h"

namespace paint {

inline constexpr Ramp COPPER = ROOF, IRON = STONE;
inline constexpr Ramp STEEL{STONE[0], STONE[1], SNOW[0], SNOW[1], SNOW[3]};
inline constexpr Ramp BRONZE{WOOD[0], GOLD[0], GOLD[1], GOLD[2], GOLD[3]};
inline constexpr Ramp LINEN{SAND[0], SAND[1], SAND[3], SAND[4], SNOW[3]};

} // namespace paint
