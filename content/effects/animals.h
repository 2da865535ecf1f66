// The animals that abilities call. Those that also roam the world are painted by the painters of monsters/ and wear
// another coat here.
#pragma once

#include <optional>
#include <string_view>

#include "paint/canvas.h"

namespace effects {

// It looks to the left, where enemies stand, and its feet are in the last row. Nothing for an unknown name.
std::optional<paint::Canvas> animal(std::string_view name, int beat);

// Half as large again, with smooth edges.
paint::Canvas larger(const paint::Canvas& picture);

}  // namespace effects
