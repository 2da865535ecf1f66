/*
 * Ends fights, for one member or for all, after a victory, a defeat, a flight or a departure. A
 * fight is "decided" when its last enemy has fallen and "won" once win_fight has dealt with it;
 * after that its members read the recap and go one by one. close_fight ends it for everybody,
 * while go_on_without lets a single member go, and in both cases release then frees the player.
 * watch_endings has to be called again and again, for the fights whose clients say nothing.
 */
#include "server/handlers/fight/endings.h"

#include "base/log.h"
#include "base/text.h"
#include "model/patience.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/fight/turns.h"
#include "server/handlers/fight/victory.h"
#include "server/handlers/parties.h"
#include "server/handlers/request.h"
#include "server/handlers/revive.h"

namespace qm {
namespace {

// Called when the fight has already let go of the player. The session may be missing, and the
// record is put in order all the same.
void release(GameServer& server, PlayerRecord& player, Moment now) {
    for (const char* flag : {"in_combat", "in_battle", "pending_battle"}) player.set(flag, false);
    if (Session* session = server.sessions.find(player.session)) session->say.fight_is_over(now.tick);
    server.put_in_order(player, now);
}

// Not everybody who goes has fled.
enum class Departure { flight, leave };

// `to` gives the place and the leader's name in the packet. For a flight that is the fight's
// leader; for a single member who leaves it is his own record, so he stays where he is.
json::object flight(const std::string& who, Departure how, const PlayerRecord& to) {
    return {{"type", "broadcast_battle_flee"},
            {"player_id", who},
            {"has_left", how == Departure::leave},
            {"leader_id", to.name()},
            {"map", to.map()},
            {"x", to.x()},
            {"y", to.y()}};
}

// Ends the fight for all members, whoever `who` is. They have to be told first, because
// tell_members needs the fight. Without a record of the leader the packet is left out, but the
// fight is closed all the same.
void flee(GameServer& server, Fight& fight, const std::string& who, Departure how, Moment now) {
    if (const PlayerRecord* leader = server.players.find(fight.leader())) {
        tell_members(server, fight, flight(who, how, *leader));
    }
    close_fight(server, fight, now);
}

json::object end_of_won(const Fight& fight) {
    return {{"type", "battle_end"}, {"defeat", false}, {"battle_id", fight.id()}};
}

// The others read on. The fight is gone with the last of them.
void close_recap(GameServer& server, Fight& fight, const std::string& member, Moment now) {
    server.outbox.send_to(member, end_of_won(fight));
    if (PlayerRecord* player = server.players.find(member)) player->set("finished_battle", true);
    // The last reader is still a member here, so close_fight releases him too.
    if (fight.members().size() == 1) return close_fight(server, fight, now);
    go_on_without(server, fight, member);
    if (PlayerRecord* player = server.players.find(member)) release(server, *player, now);
}

} // namespace

void handle_victory_dismiss(const Request& request) {
    Fight* fight = own_fight(request);
    if (!fight || !fight->won()) return;
    const std::string leader = request.server.parties.leader_of(request.id());
    // A player without a party counts as his own leader. Only a leader's dismissal is announced to
    // the others; any other member closes just his own recap.
    if (leader.empty() || leader == request.id()) {
        log_line("[SERVER] {} dismissed victory screen — finalizing battle for party {}.", request.id(),
                 join(fight->members(), ","));
        const json::object news{{"type", "victory_dismiss"}, {"leader_id", request.id()}, {"battle_id", fight->id()}};
        // He is left out himself, because close_recap sends him his battle_end. The others are
        // only told: they stay members until they dismiss the recap themselves.
        for (const json::object& packet : {news, end_of_won(*fight)})
            tell_members(request.server, *fight, packet, request.id());
    }
    close_recap(request.server, *fight, request.id(), request.now);
}

void handle_battle_end(const Request& request) {
    GameServer& server = request.server;
    Fight* fight = led_fight(request);
    // A fight that is won can't be turned into a defeat by a late packet.
    if (!fight || fight->won()) return;
    if (!bool_or(request.packet, "defeat", false)) {
        return log_line("[SERVER][BATTLE_END][IGNORE] non-defeat battle_end from {}; use battle_victory flow.",
                        request.id());
    }
    // A copy, since the list is needed for the revivals, when the fight is already closed.
    const std::vector<std::string> members = fight->members();
    log_line("[SERVER][BATTLE_END][DEFEAT] actor={0} leader={0} party={1} battle_id={2}", request.id(),
             join(members, ","), fight->id());
    tell_members(server, *fight,
                 {{"type", "battle_end"}, {"player_id", request.id()}, {"defeat", true}, {"battle_id", fight->id()}});
    // Between the two: after the packet, which needs the fight, and before the revivals, so that
    // everybody is released when he is put at the inn.
    close_fight(server, *fight, request.now);
    for (const std::string& member : members) {
        PlayerRecord* player = server.players.find(member);
        if (!player) continue;
        // Records without "deaths" go on from "death_count": with 4 there and no "deaths", 5 is
        // stored.
        player->set("deaths", player->whole("deaths", player->whole("death_count")) + 1);
        player->set("finished_battle", true);
        player->erase("_last_revive_ms"); // a fight is lost only once, and his client waits for the inn
        revive_at_inn(server, *player, request.now);
    }
}

// Doesn't ask who leads: the flight of one member ends the fight for the whole party.
void handle_battle_flee(const Request& request) {
    Fight* fight = own_fight(request);
    if (!fight || fight->won()) return;
    // The last enemy has fallen, and the leader hasn't said so yet.
    if (fight->is_decided()) return win_fight(request.server, *fight, request.now);
    flee(request.server, *fight, request.id(), Departure::flight, request.now);
}

// Not for the leader, whose request is ignored, nor for a fight that is won. The session decides
// whether a member may go already.
void handle_battle_leave(const Request& request) {
    const Fight* fight = own_fight(request);
    if (!fight || fight->won() || fight->leader() == request.id()) return;
    if (!request.session.say.may_leave(request.now.tick)) {
        return log_line("[SERVER][BATTLE][IGNORE] {} can't leave {}, which goes on", request.id(), fight->id());
    }
    handle_party_leave(request); // or his leader would take him right into the next one
}

// Takes a player out of whatever state his fight is in, and does nothing when he has none. The
// order matters: a decided fight is first won, then a won one is closed like a recap, and only a
// fight that is still open is fled or left.
void leave_fight(GameServer& server, const std::string& player, Moment now) {
    Fight* fight = server.fights.of(player);
    if (!fight) return;
    if (!fight->won() && fight->is_decided()) win_fight(server, *fight, now); // his share is his already
    if (fight->won()) return close_recap(server, *fight, player, now);
    // Without its leader the fight doesn't go on, so it ends for everybody.
    if (fight->leader() == player) return flee(server, *fight, player, Departure::leave, now);

    // Sent while he is still a member, so he has to be left out by name. He gets a packet of his
    // own below.
    tell_members(server, *fight, {{"type", "battle_member_left"}, {"player_id", player}, {"battle_id", fight->id()}},
                 player);
    go_on_without(server, *fight, player);
    if (PlayerRecord* record = server.players.find(player)) {
        release(server, *record, now);
        server.outbox.send_to(player, flight(player, Departure::leave, *record));
    }
}

void watch_endings(GameServer& server, Moment now) {
    // A leader's client reports a victory at once, and again every two seconds until it is answered. The others don't
    // wait longer than this for one that says nothing.
    constexpr auto SILENCE = std::chrono::seconds(5);
    for (Fight* fight : server.fights.all()) {
        // Measured from the fight's last move, for both the silent leader and the long recap.
        const auto stands_since = now.tick - fight->moved_at;
        if (!fight->won() && fight->is_decided() && stands_since >= SILENCE) {
            log_line("[SERVER][VICTORY] {} is won, and its leader {} is silent", fight->id(), fight->leader());
            // The recap isn't closed in the same pass, as that is the other branch.
            win_fight(server, *fight, now);
        } else if (fight->won() && fight->victories.size() > 1 && stands_since >= LONGEST_RECAP) {
            // A copy, because each close_recap takes a member out of the fight and the last one
            // ends it.
            const std::vector<std::string> readers = fight->members();
            for (const std::string& reader : readers) close_recap(server, *fight, reader, now);
        }
    }
}

void close_fight(GameServer& server, Fight& fight, Moment now) {
    // Copied before the fight is ended, since `fight` mustn't be used after that. Players without
    // a record are skipped.
    const std::vector<std::string> members = fight.members();
    server.fights.end(fight);
    for (const std::string& member : members) {
        if (PlayerRecord* player = server.players.find(member)) release(server, *player, now);
    }
}

} // namespace qm
