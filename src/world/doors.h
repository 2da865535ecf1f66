#pragma once

#include <map>
#include <optional>
#include <set>

#include "model/map_document.h"
#include "net/picture/place.h"
#include "net/picture/world_mirror.h"

namespace qm {

// Which doors stand open. Until somebody has touched a door, the map's document says so.
class DoorBook {
public:
    // Nothing when there is no door.
    std::optional<bool> is_open(const MapId& map, const MapDocument& document, Tile tile) const;
    // False when it stood like that already.
    bool set(const MapId& map, Tile tile, bool open);
    // All that the server knows of a map, for the moment when it is entered.
    void set_all(const MapId& map, const WorldMirror::Doors& doors);

    // The door that the local player opened last; it closes behind him when he comes back to its map.
    std::optional<Place> last_opened;

private:
    std::map<MapId, WorldMirror::Doors> doors_;
};

} // namespace qm
