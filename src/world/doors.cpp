#include "world/doors.h"

namespace qm {

std::optional<bool> DoorStates::is_open(const MapId& map, const MapDocument& document, Tile tile) const {
    const InteractiveCell* cell = document.interactive().at(tile.x, tile.y);
    const DoorCell* door = cell ? cell->door() : nullptr;
    if (!door) return std::nullopt;
    const WorldMirror::Doors& touched = mirror_.doors(map);
    const auto state = touched.find({tile.x, tile.y});
    return state == touched.end() ? door->open : state->second;
}

} // namespace qm
