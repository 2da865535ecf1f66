#include "server/handlers/fight/endings.h"

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/fight/turns.h"
#include "server/handlers/request.h"
#include "server/handlers/revive.h"

namespace qm {
namespace {

void release(GameServer& server, PlayerRecord& player, Moment now) {
    for (const char* flag : {"in_combat", "in_battle", "pending_battle"}) player.set(flag, false);
    server.put_in_order(player, now);
}

json::object flight(const std::string& who_fled, const PlayerRecord& to) {
    return {{"type", "broadcast_battle_flee"},
            {"player_id", who_fled},
            {"leader_id", to.name()},
            {"map", to.map()},
            {"x", to.x()},
            {"y", to.y()}};
}

void flee(GameServer& server, Fight& fight, const std::string& who_fled, Moment now) {
    if (const PlayerRecord* leader = server.players.find(fight.leader())) {
        tell_members(server, fight, flight(who_fled, *leader));
    }
    close_fight(server, fight, now);
}

void dismiss(GameServer& server, Fight& fight, Moment now) {
    log_line("[SERVER] {} dismissed victory screen — finalizing battle for party {}.", fight.leader(),
             join(fight.members(), ","));
    tell_members(server, fight, {{"type", "victory_dismiss"}, {"leader_id", fight.leader()}, {"battle_id", fight.id()}},
                 fight.leader());
    for (const std::string& member : fight.members()) {
        if (PlayerRecord* player = server.players.find(member)) player->set("finished_battle", true);
    }
    tell_members(server, fight, {{"type", "battle_end"}, {"defeat", false}, {"battle_id", fight.id()}});
    close_fight(server, fight, now);
}

} // namespace

void handle_victory_dismiss(const Request& request) {
    Fight* fight = led_fight(request);
    if (fight && fight->won()) dismiss(request.server, *fight, request.now);
}

void handle_battle_end(const Request& request) {
    GameServer& server = request.server;
    Fight* fight = led_fight(request);
    if (!fight || fight->won()) return;
    if (!bool_or(request.packet, "defeat", false)) {
        return log_line("[SERVER][BATTLE_END][IGNORE] non-defeat battle_end from {}; use battle_victory flow.",
                        request.id());
    }
    const std::vector<std::string> members = fight->members();
    log_line("[SERVER][BATTLE_END][DEFEAT] actor={0} leader={0} party={1} battle_id={2}", request.id(),
             join(members, ","), fight->id());
    tell_members(server, *fight,
                 {{"type", "battle_end"}, {"player_id", request.id()}, {"defeat", true}, {"battle_id", fight->id()}});
    close_fight(server, *fight, request.now);
    for (const std::string& member : members) {
        PlayerRecord* player = server.players.find(member);
        if (!player) continue;
        player->set("deaths", player->whole("deaths", player->whole("death_count")) + 1);
        player->set("finished_battle", true);
        player->erase("_last_revive_ms"); // a fight is lost only once, and his client waits for the inn
        revive_at_inn(server, *player, request.now);
    }
}

void handle_battle_flee(const Request& request) {
    Fight* fight = own_fight(request);
    if (fight && !fight->won()) flee(request.server, *fight, request.id(), request.now);
}

void leave_fight(GameServer& server, const std::string& player, Moment now) {
    Fight* fight = server.fights.of(player);
    if (!fight) return;
    if (fight->leader() == player) {
        return fight->won() ? dismiss(server, *fight, now) : flee(server, *fight, player, now);
    }
    go_on_without(server, *fight, player);
    if (PlayerRecord* record = server.players.find(player)) {
        release(server, *record, now);
        server.outbox.send_to(player, flight(player, *record));
    }
}

void close_fight(GameServer& server, Fight& fight, Moment now) {
    const std::vector<std::string> members = fight.members();
    server.fights.end(fight);
    for (const std::string& member : members) {
        if (PlayerRecord* player = server.players.find(member)) release(server, *player, now);
    }
}

} // namespace qm
