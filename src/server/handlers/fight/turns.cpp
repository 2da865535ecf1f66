/*
 * Relays the choices made in a battle and passes the turn on when an outcome is known. Choices go
 * through accept_choice, which turns away senders who may not speak for the actor and actors who
 * aren't up. Passing on has two steps: the order in the fight advances at once, while the packet
 * that names the next actor may wait for a pause that server.fights keeps and announce_turns ends.
 * In between, fight.turn holds who chose, when, and what the announcement will carry.
 */
#include "server/handlers/fight/turns.h"

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/request.h"
#include "server/lines/pacing.h"

namespace qm {
namespace {

// A member whose record isn't found counts as fallen. The function returned holds the server by
// reference, so it must not be kept longer than the server lives.
Fight::Stands who_stands(const GameServer& server) {
    return [&server](const std::string& member) {
        const PlayerRecord* player = server.players.find(member);
        return player && player->hp() > 0;
    };
}

// The running turn has had its outcome.
void move_on(GameServer& server, Fight& fight, const std::vector<std::string>& dropped, Tick now) {
    // Read before the fight moves on, because actor() names the next one afterwards. It stays
    // empty when the leader chose for him, so no member is then told that his own choice was
    // heeded.
    const std::string heeded = fight.turn.he_chose ? fight.actor() : "";
    fight.move_on(dropped, who_stands(server));
    fight.moved_at = now;
    for (const std::string& member : fight.members()) {
        if (Session* session = server.sessions.of_player(member))
            session->say.turn_is_over(member == heeded, fight.order().size(), now);
    }
}

// ---- Announcing -----------------------------------------------------------------------------------------------------

void tell_order(GameServer& server, const Fight& fight) {
    tell_members(server, fight, {{"type", "battle_turn_queue"}, {"turn_queue", json::value_from(fight.order())}});
}

void tell_actor(GameServer& server, Fight& fight, const json::object& details) {
    json::object packet{{"type", "battle_active_turn"},
                        {"current_actor", fight.actor()},
                        {"actor_id", fight.actor()},
                        {"turn_queue", json::value_from(fight.order())}};
    // The details are written last, so one of them replaces a key of the same name above.
    for (const auto& [key, value] : details) packet[key] = value;
    // From now on the leader's own battle_active_turn for this turn is no longer forwarded, see
    // handle_battle_active_turn.
    fight.turn.announced = true;
    tell_members(server, fight, std::move(packet));
}

void announce(GameServer& server, Fight& fight) {
    if (fight.turn.order_goes_ahead) tell_order(server, fight);
    tell_actor(server, fight, fight.turn.announcement);
    log_line("[SERVER] Turn advanced -> next actor {} | party={}", fight.actor(), join(fight.members(), ","));
}

void announce_after_pause(GameServer& server, Fight& fight, Tick now) {
    if (fight.order().empty()) return log_line("[SERVER] turn_queue empty after prune; no next actor.");
    std::vector<double> delays;
    for (const std::string& member : fight.members()) {
        if (const Session* session = server.sessions.of_player(member)) delays.push_back(session->latency.rtt_ms);
    }
    const std::chrono::milliseconds pause(turn_pause_ms(std::move(delays), server.settings));
    if (pause.count() == 0) return announce(server, fight);
    server.fights.pause_until(fight, now + pause);
}

// ---- Choices --------------------------------------------------------------------------------------------------------

struct Choice {
    Fight& fight;
    std::string actor;
    // Points into the packet of the request, so a Choice must not outlive the request it was read
    // from.
    const json::object& action;

    json::object packet() const {
        return {{"type", "battle_action"}, {"actor_id", actor}, {"leader_id", fight.leader()}, {"action", action}};
    }
};

// A choice counts from the actor himself or the leader, and only in the actor's turn.
std::optional<Choice> accept_choice(const Request& request, std::string_view tag) {
    Fight* fight = own_fight(request);
    const json::object* action = find_object(request.packet, "action");
    const std::string actor = fighter_id(find(request.packet, "actor_id"));
    if (!fight || fight->won() || !action || actor.empty()) return std::nullopt;
    if (request.id() != actor && request.id() != fight->leader()) return std::nullopt;
    if (actor != fight->actor()) {
        log_line("[SERVER][{}][STALE] drop actor={} (expected={}, leader={})", tag, actor, fight->actor(),
                 fight->leader());
        // A late choice changes nothing, but everybody hears the order and the actor again. If B
        // is up and a choice for A comes in, it is dropped and all are told that it is B's turn,
        // so a client that lags behind can catch up.
        repeat_turn(request.server, *fight, "stale_action");
        return std::nullopt;
    }
    // Choosing again doesn't put the watchdog off.
    if (!fight->member_named(actor).empty() && !fight->turn.chosen_at) fight->turn.chosen_at = request.now.tick;
    // Once true it stays so for this turn: if the leader sends the same actor's choice again, that
    // doesn't take it back.
    fight->turn.he_chose |= request.id() == actor;
    return Choice{*fight, actor, *action};
}

void spare_immortal(const PlayerRecord& target, json::object& outcome) {
    for (const char* key : {"damage", "dmg", "amount"}) {
        // Only amounts that are there are set to zero. The hp keys below are written in either
        // case, so clients see his real hp.
        if (json::value* amount = outcome.if_contains(key); amount && amount->is_int64()) *amount = 0;
    }
    for (const char* key : {"result_hp", "target_hp"}) outcome[key] = target.hp();
    outcome["godmode_immune"] = true;
    const std::string note = text_or(outcome, "note", "");
    // A note "crit" becomes "crit | IMMUNE".
    outcome["note"] = note.empty() ? "IMMUNE" : note + " | IMMUNE";
    log_line("[GODMODE][IMMUNE] Prevented damage to {}; hp stays {}", target.name(), target.hp());
}

// An enemy's choice is its own outcome.
void resolve_as_chosen(const Request& request, const Choice& choice) {
    Fight& fight = choice.fight;
    json::object outcome{{"type", "battle_resolved_action"}, {"actor_id", choice.actor}, {"target_id", nullptr}};
    for (const auto& [key, value] : choice.action) {
        // The type is left out so that the packet stays a battle_resolved_action. The null
        // target_id above is only a default, which the action's own replaces.
        if (key != "type") outcome[key] = value;
    }
    const std::string target = fighter_id(find(choice.action, "target_id"));
    const PlayerRecord* player = request.server.players.find(fight.member_named(target));
    if (player && player->flag("godmode")) spare_immortal(*player, outcome);
    tell_members(request.server, fight, std::move(outcome));

    std::vector<std::string> dropped = dropped_enemies(fight, choice.action, {});
    // A missing target_hp counts as 1, so the target keeps his place in the order. At 0 or less he
    // is dropped before the next actor is found.
    if (int_or(choice.action, "target_hp", 1) <= 0) dropped.push_back(fight.enemy_named(target));
    move_on(request.server, fight, dropped, request.now.tick);
    // Set after move_on, so that it holds for the new turn. The announcement is then a single
    // packet, which carries the order anyway.
    fight.turn.order_goes_ahead = false;
    announce_after_pause(request.server, fight, request.now.tick);
}

} // namespace

void handle_battle_active_turn(const Request& request) {
    Fight* fight = led_fight(request);
    const std::string actor = fighter_id(first_of(request.packet, {"current_actor", "actor_id"}));
    if (!fight || fight->won() || actor.empty()) return;
    if (actor != fight->actor()) {
        return log_line("[SERVER][TURN][STALE] ignoring active_turn={} (expected={}, leader={})", actor, fight->actor(),
                        fight->leader());
    }
    // The first report marks the turn as announced and is forwarded; a second one for the same
    // turn ends here.
    if (std::exchange(fight->turn.announced, true)) return;
    log_line("[SERVER] Forwarding turn to: {}", actor);
    tell_members(request.server, *fight,
                 {{"type", "battle_active_turn"}, {"current_actor", actor}, {"actor_id", actor}});
}

void handle_battle_action(const Request& request) {
    const auto choice = accept_choice(request, "ACTION");
    if (!choice) return;
    log_line("[SERVER] Relaying battle_action from {} to {}", choice->actor, join(choice->fight.members(), ","));
    tell_members(request.server, choice->fight, choice->packet());
    // An actor who is no member is an enemy. His choice is relayed first, so members see it before
    // its outcome.
    if (choice->fight.member_named(choice->actor).empty()) resolve_as_chosen(request, *choice);
}

// Only relays: an enemy's choice that comes this way is not resolved, and the turn stays where it
// is.
void handle_battle_action_forward(const Request& request) {
    const auto choice = accept_choice(request, "ACTION_FWD");
    if (choice) tell_members(request.server, choice->fight, choice->packet(), choice->actor);
}

void repeat_turn(GameServer& server, Fight& fight, std::string_view flag) {
    if (fight.order().empty()) return;
    json::object details;
    if (!flag.empty()) details[flag] = true;
    tell_order(server, fight);
    tell_actor(server, fight, details);
}

void hand_turn_on(GameServer& server, Fight& fight, const std::vector<std::string>& dropped, json::object details,
                  Tick now) {
    // A copy, since move_on changes the order that is compared with it below.
    const std::vector<std::string> before = fight.order();
    move_on(server, fight, dropped, now);
    if (fight.order().size() < before.size()) {
        log_line("[SERVER][TURNQ] pruned dead actors: {} -> {}", join(before, ","), join(fight.order(), ","));
    }
    // Filled in after move_on, so that the details belong to the new turn; they wait there until
    // announce sends them.
    fight.turn.announcement = std::move(details);
    announce_after_pause(server, fight, now);
}

void go_on_without(GameServer& server, Fight& fight, const std::string& member) {
    const bool his_turn = server.fights.remove(fight, member, who_stands(server));
    if (fight.won()) return;
    // If he was up, the next actor is named without a pause. Otherwise the running turn goes on
    // and only the order is news.
    if (his_turn) return repeat_turn(server, fight);
    tell_order(server, fight);
}

void announce_turns(GameServer& server, Tick now) {
    while (Fight* fight = server.fights.next_to_announce(now)) announce(server, *fight);
}

void watch_turns(GameServer& server, Tick now) {
    const std::chrono::milliseconds patience(server.settings.battle_resolve_timeout_ms);
    for (Fight* fight : server.fights.waiting_since(now - patience)) {
        // Copied before the fight moves on, so that the log can name both the one passed over and
        // the next.
        const std::string actor = fight->actor();
        fight->move_on({}, who_stands(server));
        log_line("[SERVER][RESOLVE][WATCHDOG] timeout>{:.1f}s leader={} actor={} -> forcing next={}",
                 std::chrono::duration<double>(patience).count(), fight->leader(), actor, fight->actor());
        repeat_turn(server, *fight, "watchdog");
    }
}

} // namespace qm
