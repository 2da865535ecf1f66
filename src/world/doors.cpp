#include "world/doors.h"

namespace qm {

std::optional<bool> DoorBook::is_open(const MapId& map, const MapDocument& document, Tile tile) const {
    const InteractiveCell* cell = document.interactive().at(tile.x, tile.y);
    const DoorCell* door = cell ? cell->door() : nullptr;
    if (!door) return std::nullopt;
    if (const auto known = doors_.find(map); known != doors_.end()) {
        const auto state = known->second.find({tile.x, tile.y});
        if (state != known->second.end()) return state->second;
    }
    return door->open;
}

bool DoorBook::set(const MapId& map, Tile tile, bool open) {
    const auto [state, is_new] = doors_[map].try_emplace({tile.x, tile.y}, open);
    const bool changed = is_new || state->second != open;
    state->second = open;
    return changed;
}

void DoorBook::set_all(const MapId& map, const WorldMirror::Doors& doors) {
    for (const auto& [tile, open] : doors) doors_[map][tile] = open;
}

} // namespace qm
