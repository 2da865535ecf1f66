// What things are made of, put together from the palette's steps.
#pragma once

#include "paint/materials.h"

namespace items {

using namespace paint;

// A ramp's colours a step deeper, for large faces that would glare beside small print.
constexpr Ramp deep(const Ramp& ramp) { return {ramp[0], ramp[0], ramp[1], ramp[2], ramp[3]}; }

inline constexpr Ramp TIN{STONE[0], STONE[2], SNOW[0], SNOW[1], SNOW[2]};
inline constexpr Ramp SILVER{STONE[0], STONE[1], STONE[3], SNOW[2], SNOW[4]};
inline constexpr Ramp COAL{INK, STONE[0], STONE[1], STONE[2], STONE[4]};

inline constexpr Ramp WHITE{STONE[1], SNOW[0], SNOW[1], SNOW[2], SNOW[4]};
inline constexpr Ramp SHADOW{INK, STONE[0], STONE[0], STONE[1], STONE[2]};
inline constexpr Ramp RED{ROOF[0], ROOF[1], ROOF[1], ROOF[2], ROOF[3]};
inline constexpr Ramp BLUE = deep(WATER), LEAF = deep(GRASS), FOREST = deep(PINE), WINE = deep(ROSE);
inline constexpr Ramp TAN = deep(deep(SKIN)), FAWN = deep(deep(SAND)), AMBER = deep(GOLD);
inline constexpr Ramp EMBER{ROOF[1], ROOF[2], ROOF[3], GOLD[2], GOLD[3]};
inline constexpr Ramp LIGHT{GOLD[1], ROOF[3], GOLD[2], GOLD[3], GOLD[4]};
inline constexpr Ramp BARK{WOOD[0], WOOD[0], WOOD[1], WOOD[2], WOOD[3]};

}  // namespace items
