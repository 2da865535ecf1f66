#include "server/realm/doors.h"

#include <algorithm>

namespace qm {
namespace {

json::object door_state(std::string_view map_key, const Doors::Door& door) {
    return {{"type", "door_state"}, {"map", map_key}, {"x", door.tile.x}, {"y", door.tile.y}, {"open", door.open}};
}

} // namespace

void Doors::set(std::string_view map_key, const Door& door) {
    outbox_.broadcast_to_map(map_key, door_state(map_key, door));
    const auto map = doors_.find(std::string(map_key));
    if (map != doors_.end()) {
        const auto known = std::find_if(map->second.begin(), map->second.end(),
                                        [&](const Door& one) { return one.tile == door.tile; });
        if (known != map->second.end()) {
            known->open = door.open;
            return;
        }
    }
    if (count_ >= MOST) return;
    doors_[std::string(map_key)].push_back(door);
    ++count_;
}

void Doors::describe(const PlayerRecord& player) const {
    for (const Door& door : on_map(player.map_key()))
        outbox_.send_to(player.name(), door_state(player.map_key(), door));
}

const std::vector<Doors::Door>& Doors::on_map(std::string_view map_key) const {
    static const std::vector<Door> none;
    const auto map = doors_.find(std::string(map_key));
    return map == doors_.end() ? none : map->second;
}

std::optional<bool> Doors::is_open(std::string_view map_key, const MapGround& ground, Tile tile) const {
    const std::optional<bool> at_first = ground.door(tile);
    if (!at_first) return std::nullopt;
    const std::vector<Door>& touched = on_map(map_key);
    const auto door = std::find_if(touched.begin(), touched.end(), [&](const Door& one) { return one.tile == tile; });
    return door == touched.end() ? at_first : door->open;
}

} // namespace qm
