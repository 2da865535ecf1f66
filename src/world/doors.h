#pragma once

#include <optional>

#include "model/map_document.h"
#include "net/picture/world_mirror.h"

namespace qm {

// Which doors stand open. What somebody has done to one stands in the mirror, whoever it was; until then the map's
// document says it.
class DoorStates {
public:
    explicit DoorStates(const WorldMirror& mirror) : mirror_(mirror) {}

    // Whether the door on this tile is open; nothing when there is no door.
    std::optional<bool> is_open(const MapId& map, const MapDocument& document, Tile tile) const;

private:
    const WorldMirror& mirror_;
};

} // namespace qm
