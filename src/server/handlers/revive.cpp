#include "server/handlers/revive.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "characters/player.h"
#include "server/game/companions.h"
#include "server/game/game_server.h"
#include "server/handlers/chat.h"
#include "server/handlers/placing.h"

namespace qm {
namespace {

constexpr std::int64_t NOT_AGAIN_WITHIN_MS = 2500;

void heal(PlayerRecord& player) {
    const Maxima full = maxima_of(player);
    player.set("hp", full.hp);
    player.set("mp", full.mp);
    for (const char* flag : {"in_combat", "in_battle", "pending_battle"}) player.set(flag, false);
    player.set("finished_battle", true);
}

void go_to_inn(GameServer& server, PlayerRecord& player) {
    if (player.flag("jailed") && is_jail(player.map())) return; // the staff may have brought him out
    player.face(static_cast<int>(Direction::down)); // his back is to the innkeeper, or the next key would pay her
    server.players.go_to_map(player, text_or(player.fields(), "last_inn_map", "data/maps/wendlemoorinn.json"),
                             player.whole("last_inn_x", 7), player.whole("last_inn_y", 6));
}

} // namespace

void revive_at_inn(GameServer& server, PlayerRecord& player, Moment now) {
    const std::int64_t since_last = now.ms() - player.whole("_last_revive_ms");
    if (since_last >= 0 && since_last < NOT_AGAIN_WITHIN_MS) {
        log_line("[REVIVE][DEDUP] pid={} dt={}ms; skipping duplicate revive.", player.name(), since_last);
        return;
    }
    player.set("_last_revive_ms", now.ms());
    heal(player);
    go_to_inn(server, player);
    server.put_in_order(player, now);

    json::object teleport = server.moves.teleport_packet(player.name(), player.x(), player.y(), player.map());
    teleport["reason"] = "respawn";
    teleport["direction"] = player.direction();
    json::object state{{"x", player.x()},
                       {"y", player.y()},
                       {"map", player.map()},
                       {"hp", player.hp()},
                       {"mp", player.whole("mp")},
                       {"in_combat", false},
                       {"map_epoch", server.moves.epoch(player.name())}};
    server.outbox.broadcast(std::move(teleport));
    server.outbox.broadcast(
        json::object{{"type", "player_update"}, {"player_id", player.name()}, {"data", std::move(state)}});
    server.describe_map(player);
    server.outbox.send_to(player.name(), system_line("You were revived at the last inn.", "system"));
}

bool revive_when_alone(GameServer& server, PlayerRecord& player, Moment now) {
    if (server.fights.of(player.name())) return false;
    const auto stands = [](const PlayerRecord* other) { return other->hp() > 0; };
    if (std::ranges::any_of(companions_of(server, player.name()), stands)) return false;
    log_line("[REVIVE][KO_GATE] auto-revive pid={} leader={} roster={}", player.name(),
             server.parties.leader_of(player.name()), join(server.parties.members(player.name()), ","));
    revive_at_inn(server, player, now);
    return true;
}

} // namespace qm
