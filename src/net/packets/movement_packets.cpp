#include "base/log.h"
#include "base/text.h"
#include "model/debug_switches.h"
#include "net/packets/fight_packets.h"
#include "net/packets/packet_handlers.h"
#include "net/picture/readers.h"

namespace qm {
namespace {

constexpr auto REPEATED_TELEPORT = std::chrono::milliseconds(2'500);

// Who is heard of first by a step of his stands there under his id until the list of players comes.
Standing& shell(const Incoming& in, const std::string& id, const Place& place) {
    auto player = std::make_shared<Player>(place.tile.x, place.tile.y, id);
    player->id = id;
    player->map = place.map.empty() ? "" : place.map.wire_path();
    log_line("[NET][MOVE][SPAWN] created shell for unknown player '{}'", id);
    Standing& known = in.picture.roster.add(player);
    in.picture.party.rebuild(in.picture.roster);
    in.ask_for_players();
    return known;
}

// Whether a step is news: a higher epoch begins a new count, and without one it belongs to the current.
bool accept_step(Standing& known, Tile to, std::int64_t epoch, std::int64_t seq) {
    const std::string& id = known.player->id;
    remote_trace(id, "RX seq={} epoch={} tgt=({},{})", seq, epoch, to.x, to.y);
    if (seq <= 0) {
        if (debug_switches().move_verbose)
            log_line("[MOVE][DROP][UNSEQ] pid={} seq={} tgt=({},{})", id, seq, to.x, to.y);
        remote_trace(id, "DROP_UNSEQ seq={}", seq);
        return false;
    }
    if (epoch > 0 && epoch < known.epoch) {
        remote_trace(id, "DROP_EPOCH epoch={} seen={}", epoch, known.epoch);
        return false;
    }
    if (epoch > known.epoch) {
        known.epoch = epoch;
        known.last_seq = 0;
    }
    if (seq <= known.last_seq) {
        remote_trace(id, "DROP_SEQ_GATE seq={} last={}", seq, known.last_seq);
        return false;
    }
    known.last_seq = seq;
    return true;
}

// The server's answers to his own steps. He walks by them only where it leads him.
void take_answer(const Incoming& in, const PlayerPtr& player, const WalkedStep& step, const MapId& map) {
    const Tile stands = tile_of(*player);
    const std::int64_t seq = int_or(in.packet, "client_seq", 0);
    const SentSteps::Verdict verdict = in.picture.steps.answer(seq, step.to, stands, in.now);
    if (verdict.took) in.latency.add_sample(static_cast<double>(verdict.took->count()));
    if (in.picture.arriving() || (!map.empty() && map != MapId(player->map))) return; // from before he changed the map
    if (step.driven) {
        in.picture.steps.forget();
        in.world.walk(player, step);
    } else if (verdict.correction) {
        log_line("[MOVE][CORRECTED] ({},{}) -> ({},{})", stands.x, stands.y, step.to.x, step.to.y);
        place_player(in, player, {MapId(player->map), *verdict.correction});
    }
}

} // namespace

void place_player(const Incoming& in, const PlayerPtr& player, const Place& place) {
    if (Standing* known = in.picture.roster.standing(player->id)) {
        known->out_of_sight = false;
        known->walks_to.reset();
    }
    if (!place.map.empty()) player->map = place.map.wire_path();
    player->x = place.tile.x;
    player->y = place.tile.y;
    in.world.placed(player);
}

bool place_local_player(const Incoming& in, const Place& place, Arrival why) {
    const PlayerPtr player = in.picture.roster.local();
    if (!in.world.travel(place, why)) {
        log_line("[TP][ERR] {} can't be shown; staying on {}", place.map.text(), player->map);
        return false;
    }
    in.picture.steps.forget();
    in.picture.answered_arrivals = in.picture.arrivals;
    const bool travels = place.map != MapId(player->map);
    place_player(in, player, place);
    if (travels) look_around(in);
    return true;
}

void look_around(const Incoming& in) {
    in.picture.roster.lose_sight();
    in.picture.asked_for_players = true;
    in.send({{"type", "request_player_list"}, {"brief", true}});
}

void report_arrival(const Incoming& in) {
    const PlayerPtr player = in.picture.roster.local();
    if (!player) return;
    in.picture.steps.forget();
    in.send({{"type", "player_update"},
             {"player_id", player->id},
             {"seq", ++in.picture.arrivals},
             {"data", arrival_data(*player, in.picture.roster.epoch(player->id))}});
    look_around(in);
}

void handle_player_move(const Incoming& in) {
    const std::string id = text_or(in.packet, "player_id", "");
    const auto tile = tile_in(in.packet);
    if (id.empty() || !tile) return log_line("[NET][MOVE][DROP] malformed packet");
    const Place place{MapId(text_or(in.packet, "map", "")), *tile};

    Roster& roster = in.picture.roster;
    Standing* known = roster.standing(id);
    if (!known) known = &shell(in, id, place);
    if (!accept_step(*known, place.tile, int_or(in.packet, "map_epoch", 0), int_or(in.packet, "seq", 0))) return;

    const PlayerPtr player = known->player;
    const bool driven = bool_or(in.packet, "server_drive", false) || bool_or(in.packet, "server_follow", false);
    const WalkedStep step{place.tile, direction_in(in.packet).value_or(player->direction), in.now, driven};
    if (roster.is_local(id)) return take_answer(in, player, step, place.map);

    if (known->out_of_sight || (!place.map.empty() && place.map != MapId(player->map))) {
        remote_trace(id, "MAP_SNAP to=({},{}) map={}", tile->x, tile->y, place.map.text());
        player->direction = step.facing;
        place_player(in, player, place);
    } else {
        known->walks_to = step.to;
        in.world.walk(player, step);
    }
}

void handle_teleport(const Incoming& in) {
    const json::object* nested = find_object(in.packet, "data");
    const auto get = [&](std::initializer_list<std::string_view> keys) {
        const json::value* value = first_of(in.packet, keys);
        return value || !nested ? value : first_of(*nested, keys);
    };
    const auto number = [&](std::string_view key) {
        const json::value* value = get({key});
        return value ? as_int(*value) : std::nullopt;
    };
    const json::value* map = get({"map"});
    const json::value* why = get({"reason", "cause"});
    const std::string id = text_or(in.packet, "player_id", "");
    const auto x = number("x"), y = number("y");
    const Place place{MapId(map ? as_text(*map).value_or("") : ""), {x.value_or(0), y.value_or(0)}};
    if (id.empty() || place.map.empty() || !x || !y) return log_line("[TP][DROP] bad teleport packet");

    Roster& roster = in.picture.roster;
    Standing* known = roster.standing(id);
    if (!known) return in.ask_for_players();

    const Standing::Teleport teleport{place, number("map_epoch").value_or(known->epoch),
                                      lower(trim(why ? as_text(*why).value_or("") : ""))};
    if (teleport.epoch < known->epoch) {
        return log_line("[TP][DROP][STALE_EPOCH] pid={} incoming={} < seen={}", id, teleport.epoch, known->epoch);
    }
    const bool stands_there = teleport.epoch == known->epoch && place_of(*known->player) == place;
    const bool repeated = known->last_teleport == teleport && in.now - known->teleported <= REPEATED_TELEPORT;
    if (teleport.epoch > known->epoch) known->last_seq = 0;
    known->epoch = teleport.epoch;
    if (stands_there || repeated) return;

    const PlayerPtr player = known->player;
    const bool respawn = teleport.reason == "respawn";
    if (roster.is_local(id)) {
        if (!place_local_player(in, place, respawn ? Arrival::respawn : Arrival::teleport)) return;
        if (respawn) {
            player->hp = player->max_hp;
            player->mp = player->max_mp;
            report_revival(in);
        }
    } else {
        place_player(in, player, place);
    }
    if (const auto facing = direction_in(in.packet)) player->direction = *facing; // of those whom their leader fetches
    // Staff and the seasons move fighters too, and their fight goes on.
    if (respawn && !(roster.is_local(id) && in.picture.fight.is_on()))
        player->in_combat = player->pending_battle = false;
    known->last_teleport = teleport;
    known->teleported = in.now;
    log_line("[TP] {} -> {} ({},{}) epoch={} {}", id, place.map.text(), *x, *y, teleport.epoch, teleport.reason);
}

} // namespace qm
