#include "server/handlers/movement.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/tile.h"
#include "server/common/map_names.h"
#include "server/game/companions.h"
#include "server/handlers/placing.h"
#include "server/handlers/request.h"
#include "server/lines/pacing.h"
#include "server/store/footpaths.h"

namespace qm {
namespace {

Tile tile_of(const PlayerRecord& player) { return {player.x(), player.y()}; }

// A step as the client asks for it.
struct Wish {
    std::int64_t dx = 0, dy = 0;
    std::int64_t seq = 0;             // his own count; 0: none
    std::int64_t epoch = 0;           // 0: any
    std::optional<std::int64_t> x, y; // the tile from which he steps, as he believes
    std::string map;                  // the same of his map; only to be compared
};

std::int64_t step_of(const json::object& packet, std::string_view key) {
    const json::value* value = packet.if_contains(key);
    const auto number = value ? as_int(*value) : 0;
    if (!number) throw std::runtime_error(fmt::format("\"{}\" is no number", key));
    return bound<std::int64_t>(*number, -1, 1);
}

Wish read_wish(const json::object& packet) {
    Wish wish{.dx = step_of(packet, "dx"),
              .dy = step_of(packet, "dy"),
              .seq = int_or(packet, "seq", 0),
              .epoch = int_or(packet, "map_epoch", 0),
              .map = text_or(packet, "map", "")};
    if (wish.dy != 0) wish.dx = 0;
    if (const json::value* x = find(packet, "x")) wish.x = as_int(*x);
    if (const json::value* y = find(packet, "y")) wish.y = as_int(*y);
    return wish;
}

PlayerMove move_of(GameServer& server, const PlayerRecord& player, std::int64_t epoch, bool server_drive) {
    return {.player_id = player.name(),
            .x = player.x(),
            .y = player.y(),
            .direction = player.direction(),
            .map = player.map(),
            .seq = server.moves.next_seq(player.name()),
            .map_epoch = epoch,
            .server_drive = server_drive};
}

// Brings the client back to the tile where he stands, and settles the step that it waits for.
void refuse(const Request& request, const Wish& wish, bool server_drive = false) {
    MoveState& moves = request.server.moves;
    moves.raise_epoch(request.id(), 1);
    const PlayerMove move = move_of(request.server, request.player, moves.epoch(request.id()), server_drive);
    request.server.move_streams.answer(move, wish.seq, request.now.tick);
}

// Whether the step starts where the last one ended, by the client's own account: then it was sent after that one.
bool names_its_tile(const Wish& wish) { return wish.seq > 0 && wish.x && wish.y; }

// Whether the step comes too soon after the last one. One that doesn't is what the next is measured from. After a stall
// of the line several arrive at once, which is no haste.
bool too_soon(const Request& request, const Wish& wish) {
    constexpr int STALLED_STEPS = 12;
    const std::chrono::milliseconds spacing(step_spacing_ms(request.session.latency, request.server.settings));
    Tick& next = request.server.moves.gate(request.id()).next_step;
    if (request.now.tick + (names_its_tile(wish) ? STALLED_STEPS * spacing : 0ms) < next) return true;
    next = std::max(next, request.now.tick) + spacing;
    return false;
}

// A step back onto the tile just left, hard upon the step that left it, was sent before that one was known.
bool is_stale_step_back(const Request& request, const Wish& wish, Tile from, Tile to) {
    if (names_its_tile(wish)) return false;
    const MoveState::Step& last = request.server.moves.last_step(request.id());
    const std::chrono::milliseconds window(rewind_window_ms(request.session.latency));
    return last.when != Tick{} && from != to && Tile{last.x, last.y} == from && Tile{last.from_x, last.from_y} == to &&
           request.now.tick - last.when <= window;
}

// All who walk together share an epoch: the highest that one of them has, and a new one when the leader fetches
// somebody from another map.
std::int64_t share_epoch(GameServer& server, const PlayerRecord& walker, const std::vector<PlayerRecord*>& followers) {
    std::int64_t epoch = server.moves.epoch(walker.name());
    bool fetches = false;
    for (const PlayerRecord* follower : followers) {
        epoch = std::max(epoch, server.moves.epoch(follower->name()));
        fetches = fetches || follower->map_key() != walker.map_key();
    }
    if (epoch == 0 || (fetches && server.settings.server_drives_followers)) ++epoch;
    server.moves.raise_epoch(walker.name(), epoch);
    for (const PlayerRecord* follower : followers) server.moves.raise_epoch(follower->name(), epoch);
    return epoch;
}

// Nobody's log has room for every step, so these lines have to be asked for.
void log_step(const Request& request, Tile from, const PlayerMove& move) {
    if (!request.server.settings.debug_move_verbose) return;
    if (move.server_drive) {
        log_line("[MOVE][FOLLOW] {}: ({},{})->({},{}) map:{} seq={} epoch={}", move.player_id, from.x, from.y, move.x,
                 move.y, move.map, move.seq, move.map_epoch);
    } else {
        log_line("[MOVE][LEADER] pid={} ({},{})->({},{}) seq={} epoch={} map={}", move.player_id, from.x, from.y,
                 move.x, move.y, move.seq, move.map_epoch, move.map);
    }
}

// Each follower takes the tile that the one before him left on this map.
void drag(const std::vector<PlayerRecord*>& followers, const Request& request, Tile left, std::int64_t epoch) {
    GameServer& server = request.server;
    for (PlayerRecord* follower : followers) {
        const Tile old = tile_of(*follower);
        if (follower->map_key() != request.player.map_key()) {
            fetch_follower(server, *follower, request.player);
            continue;
        }
        follower->face(facing(left.x - old.x, left.y - old.y));
        follower->stand_at(left.x, left.y);
        const PlayerMove move = move_of(server, *follower, epoch, true);
        log_step(request, old, move);
        server.move_streams.answer(move, 0, request.now.tick);
        server.move_streams.announce(move, request.now.tick);
        left = old;
    }
}

} // namespace

void handle_move(const Request& request) {
    GameServer& server = request.server;
    PlayerRecord& player = request.player;
    const Wish wish = read_wish(request.packet);

    // A repeated or overtaken packet: its step was answered already.
    std::int64_t& highest = server.moves.gate(request.id()).client_seq;
    if (wish.seq > 0 && wish.seq <= highest) return;
    if (wish.seq > 0) highest = wish.seq;

    const Tile from = tile_of(player);
    const bool outdated = server.moves.is_void(request.id(), wish.epoch);
    if (outdated || wish.x.value_or(from.x) != from.x || wish.y.value_or(from.y) != from.y || too_soon(request, wish)) {
        return refuse(request, wish);
    }
    const std::string leader = server.parties.leader_of(request.id());
    if (server.settings.server_drives_followers && !leader.empty() && leader != request.id()) {
        server.moves.raise_epoch(request.id(), server.moves.epoch(leader));
        log_line("[MOVE][DROP][FOLLOWER] pid={} (leader={}) — server drives", request.id(), leader);
        return refuse(request, wish, true);
    }
    if (wish.dx == 0 && wish.dy == 0) return;
    if (!wish.map.empty() && wish.map != player.map() && map_key(wish.map) != player.map_key()) {
        log_line("[MOVE][MAP][IGNORE_PKT] pid={} pkt={} auth={}", request.id(),
                 first_characters(wish.map, LONGEST_MAP_NAME), player.map());
    }

    const MapGround& ground = server.maps.of(player.map(), request.now.tick);
    const Tile to = nearest_with_a_way_out(ground, {from.x + wish.dx, from.y + wish.dy});
    if (is_stale_step_back(request, wish, from, to)) {
        const auto since = std::chrono::duration_cast<std::chrono::milliseconds>(
            request.now.tick - server.moves.last_step(request.id()).when);
        log_line("[MOVE][DROP][REWIND] pid={} ({},{})->({},{}) dt={}ms", request.id(), from.x, from.y, to.x, to.y,
                 since.count());
        return refuse(request, wish);
    }

    std::vector<PlayerRecord*> followers;
    if (leader == request.id()) followers = companions_of(server, request.id());
    const std::int64_t epoch = share_epoch(server, player, followers);
    player.stand_at(to.x, to.y);
    player.face(facing(wish.dx, wish.dy));
    server.moves.last_step(request.id()) = {to.x, to.y, from.x, from.y, request.now.tick};

    const PlayerMove move = move_of(server, player, epoch, false);
    log_step(request, from, move);
    server.move_streams.announce(move, request.now.tick);
    server.move_streams.answer(move, wish.seq, request.now.tick);
    drag(followers, request, from, epoch);
}

void fetch_follower(GameServer& server, PlayerRecord& follower, const PlayerRecord& leader) {
    if (is_jail(leader.map())) return;
    const std::string& name = follower.name();
    server.moves.raise_epoch(name, server.moves.epoch(leader.name()));
    const std::int64_t epoch = server.moves.bump_epoch(name);
    const Tile old = tile_of(follower);
    follower.face(leader.direction()); // he has come the same way
    server.players.go_to_map(follower, leader.map(), leader.x(), leader.y());
    log_line("[MOVE][FOLLOW][TP] {}: ({},{})->({},{}) map:{} epoch={}", name, old.x, old.y, follower.x(), follower.y(),
             follower.map(), epoch);

    json::object teleport = server.moves.teleport_packet(name, follower.x(), follower.y(), follower.map(), epoch);
    teleport["seq"] = server.moves.next_seq(name);
    teleport["direction"] = follower.direction();
    teleport["server_drive"] = true;
    teleport["server_follow"] = true;
    server.outbox.broadcast_to_map(follower.map(), std::move(teleport));
    // To everybody, so that nobody on the old map sees him stand on.
    json::object place{{"x", follower.x()}, {"y", follower.y()}, {"map", follower.map()}, {"map_epoch", epoch}};
    server.outbox.broadcast(json::object{{"type", "player_update"}, {"player_id", name}, {"data", std::move(place)}});
    server.describe_map(follower);
}

} // namespace qm
