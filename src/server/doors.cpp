#include "server/doors.h"

#include <algorithm>

#include "base/log.h"
#include "server/dispatch.h"
#include "server/map_names.h"

namespace qm {
namespace {

json::object door_state(std::string_view map_key, const Doors::Door& door) {
    return {{"type", "door_state"}, {"map", map_key}, {"x", door.tile.x}, {"y", door.tile.y}, {"open", door.open}};
}

} // namespace

void Doors::set(std::string_view map_key, const Door& door) {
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

void set_door(GameServer& server, std::string_view map_key, const Doors::Door& door) {
    server.doors.set(map_key, door);
    server.outbox.broadcast_to_map(map_key, door_state(map_key, door));
}

void handle_door_state(const Request& request) {
    const json::value* x = find(request.packet, "x");
    const json::value* y = find(request.packet, "y");
    const auto column = x ? as_int(*x) : std::nullopt;
    const auto row = y ? as_int(*y) : std::nullopt;
    const std::string map = map_key(canonical_map_path(text_or(request.packet, "map", request.player.map())));
    if (!column || !row || map.size() > LONGEST_MAP_NAME) {
        log_line("[DOOR][SERVER][DROP] bad coords/state from {}", request.id());
        return;
    }
    const Tile tile{*column, *row};
    const MapGround& ground = request.server.maps.of(map, request.now.tick);
    if (ground.is_charted() && !ground.door(tile)) return; // whoever comes to the map would hear of it
    set_door(request.server, map, {tile, bool_or(request.packet, "open", false)});
}

void send_door_states(GameServer& server, const PlayerRecord& player) {
    for (const Doors::Door& door : server.doors.on_map(player.map_key())) {
        server.outbox.send_to(player.name(), door_state(player.map_key(), door));
    }
}

} // namespace qm
