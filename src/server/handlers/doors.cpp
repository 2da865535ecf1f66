#include "server/handlers/doors.h"

#include "base/log.h"
#include "server/common/map_names.h"
#include "server/handlers/reach.h"
#include "server/handlers/request.h"

namespace qm {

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
    if (!can_reach(request.player, map, tile)) return;
    // Invented doors would fill the memory for the real ones. Only a server without maps has to believe its clients.
    MapGrounds& maps = request.server.maps;
    if (maps.count(request.now.tick) > 0 && !maps.of(map, request.now.tick).door(tile)) return;
    request.server.doors.set(map, {tile, bool_or(request.packet, "open", false)}, request.id(), request.now.tick);
}

} // namespace qm
