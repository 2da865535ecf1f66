// What several packets say in the same form.
#pragma once

#include <chrono>
#include <optional>
#include <string_view>

#include "base/json.h"
#include "net/picture/place.h"

namespace qm {

std::optional<Tile> tile_in(const json::object& packet, std::string_view column = "x", std::string_view row = "y");
std::optional<Direction> direction_in(const json::object& packet);
// A duration. A day is longer than anything in the game lasts, and short enough to be added to any time.
std::chrono::milliseconds within_a_day(std::int64_t milliseconds);

} // namespace qm
