/*
 * Puts players somewhere by the server's decision. The record is changed first, and the teleport
 * packet for the clients is then built from it, so they hear of the place he really got.
 */
#include "server/handlers/placing.h"

#include "server/common/map_names.h"
#include "server/game/game_server.h"
#include "server/store/footpaths.h"

namespace qm {
namespace {

void tell_place(GameServer& server, const PlayerRecord& player) {
    server.outbox.broadcast(server.moves.teleport_packet(player.name(), player.x(), player.y(), player.map()));
}

} // namespace

bool is_jail(std::string_view map) { return map_key(map) == map_key(JAIL); }

void place_by_staff(GameServer& server, PlayerRecord& player, std::string_view map, Tile tile, Moment now) {
    const std::string path = canonical_map_path(map); // a copy, since `map` may be his own
    tile = nearest_with_a_way_out(server.maps.of(path, now.tick), tile);
    server.players.go_to_map(player, path, tile.x, tile.y);
    // This and the map description read the record, so both must come after go_to_map.
    tell_place(server, player);
    server.describe_map(player);
}

void place_everybody_anew(GameServer& server) {
    for (const auto& player : server.players.all()) tell_place(server, *player);
}

} // namespace qm
