#include "net/picture/readers.h"

#include "base/numbers.h"

namespace qm {

std::optional<Tile> tile_in(const json::object& packet, std::string_view column, std::string_view row) {
    const auto x = find_int(packet, column), y = find_int(packet, row);
    if (!x || !y) return std::nullopt;
    return Tile{*x, *y};
}

std::optional<Direction> direction_in(const json::object& packet) {
    const auto number = find_int(packet, "direction");
    if (!number) return std::nullopt;
    return static_cast<Direction>(bound<std::int64_t>(*number, 0, 3));
}

std::chrono::milliseconds within_a_day(std::int64_t milliseconds) {
    return std::chrono::milliseconds(bound<std::int64_t>(milliseconds, 0, 86'400'000));
}

} // namespace qm
