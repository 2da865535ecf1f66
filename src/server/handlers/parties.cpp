#include "server/handlers/parties.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "server/game/character_news.h"
#include "server/handlers/chat.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

void say(GameServer& server, const std::string& player, std::string_view text) {
    server.outbox.send_to(player, system_line(text));
}

json::object party_update(const std::string& leader, const std::vector<std::string>& members, std::int64_t revision) {
    return {{"type", "party_update"},
            {"leader", leader},
            {"members", json::value_from(members)},
            {"party_epoch", revision}};
}

// The whole roster to everybody in it.
void show_party(GameServer& server, const std::string& leader) {
    const std::vector<std::string>& members = server.parties.members(leader);
    const std::int64_t revision = server.parties.raise_revision(leader);
    log_line("[PARTY][BROADCAST] leader={} rev={} members={}", leader, revision, join(members, ","));
    server.outbox.send_to_many(members, party_update(leader, members, revision));
}

// Tells somebody that he is no longer in the party of this leader.
void show_no_party(GameServer& server, const std::string& player, const std::string& leader) {
    const std::int64_t revision = server.parties.revision(leader);
    log_line("[PARTY][CLEAR] -> {} leader_hint={} rev={}", player, leader, revision);
    server.outbox.send_to(player, party_update(leader, {}, revision));
}

// Whoever leads those who stay reads one line about it.
void show_departure(GameServer& server, const std::string& player, const PartyTable::Departure& departure,
                    std::string_view how = "has left") {
    if (departure.leader.empty()) log_line("[PARTY][DISBAND] leader={} (no members).", departure.old_leader);
    if (departure.handed_over()) {
        log_line("[PARTY][PROMOTE] {} -> {} roster={}", departure.old_leader, departure.leader,
                 join(server.parties.members(departure.leader), ","));
    }
    if (!departure.leader.empty()) show_party(server, departure.leader);
    show_no_party(server, player, departure.old_leader);
    if (departure.leader.empty()) return;
    say(server, departure.leader,
        departure.handed_over() ? "You are now the party leader." : fmt::format("{} {} your party.", player, how));
}

// An invitation ends when it can be repeated.
bool is_invited_by(const PlayerRecord& inviter, const Request& request) {
    return request.server.party_invitations.wait(inviter.name(), request.id(), request.now.tick) > 0s;
}

// As the packet spells it, for the log.
std::string spelled(const Request& request, std::string_view key) {
    return std::string(first_characters(text_or(request.packet, key, ""), 100));
}

// Whom the packet names, as far as he is online.
PlayerRecord* named_player(const Request& request, std::string_view key) {
    return request.server.players.find(text_or(request.packet, key, ""));
}

// The member whom the sender, who must lead them both, names; nullptr when something about that is wrong.
PlayerRecord* named_member(const Request& request) {
    PlayerRecord* target = named_player(request, "target");
    const PartyTable& parties = request.server.parties;
    const bool fits = target && target != &request.player && parties.leads(request.id()) &&
                      parties.together(request.id(), target->name());
    return fits ? target : nullptr;
}

// Why the sender can't invite this player now; empty when he can.
std::string refusal(const Request& request, const std::string& wish, const PlayerRecord* target) {
    if (wish.empty()) return "No target specified.";
    if (target == &request.player) return "You can’t invite yourself.";
    if (!target) return wish + " is not online.";
    if (request.player.flag("in_combat")) return "Cannot invite while you are in combat.";
    if (target->flag("in_combat")) return target->name() + " is in combat.";
    if (request.player.flag("jailed")) return "You are jailed.";
    if (request.player.flag("muted")) return "You are muted.";
    if (target->flag("jailed")) return target->name() + " is jailed.";
    if (request.server.parties.together(request.id(), target->name())) {
        return target->name() + " is already in your party.";
    }
    const auto wait = request.server.party_invitations.wait(request.id(), target->name(), request.now.tick);
    return wait > 0s ? fmt::format("Invite already sent to {}. ({}s)", target->name(), wait.count()) : "";
}

} // namespace

void handle_party_invite(const Request& request) {
    GameServer& server = request.server;
    const std::string wish(trim(text_or(request.packet, "target", "")));
    const PlayerRecord* target = server.players.find(wish);
    std::string reason = refusal(request, wish, target);
    if (reason.empty()) reason = ask(request, server.party_invitations, target->name());
    if (!reason.empty()) return request.reply(system_line(reason));

    // A follower invites into the party he is in.
    std::vector<std::string> members = server.parties.members(request.id());
    if (members.empty()) members = {request.id()};
    server.outbox.send_to(target->name(), json::object{{"type", "party_invite_request"},
                                                       {"from", request.id()},
                                                       {"leader", members.front()},
                                                       {"members", json::value_from(members)},
                                                       {"party_epoch", server.parties.revision(members.front())},
                                                       {"expires_in", Requests::REPEAT_AFTER.count()}});
    request.reply(system_line("Invite sent to " + target->name() + "."));
}

void handle_party_invite_accept(const Request& request) {
    GameServer& server = request.server;
    const std::string& invitee = request.id();
    const PlayerRecord* inviter = named_player(request, "to");
    if (!inviter) {
        log_line("[PARTY][ACCEPT][ERR] missing players invitee={} inviter={}", invitee, spelled(request, "to"));
        return request.reply(system_line(spelled(request, "to") + " is not online."));
    }
    if (server.parties.together(inviter->name(), invitee)) {
        server.party_invitations.settle(inviter->name(), invitee);
        return request.reply(system_line("You are already in " + inviter->name() + "'s party."));
    }
    if (!is_invited_by(*inviter, request)) {
        return request.reply(system_line(inviter->name() + "'s party invite has run out."));
    }
    server.party_invitations.settle(inviter->name(), invitee);
    if (request.player.flag("jailed")) return request.reply(system_line("You are jailed."));
    if (inviter->flag("jailed")) return request.reply(system_line(inviter->name() + " is jailed."));
    for (const std::string& name : {inviter->name(), invitee}) {
        if (server.fights.of(name)) return request.reply(system_line(name + " is in combat."));
    }

    if (const auto departure = server.parties.join(invitee, inviter->name())) {
        show_departure(server, invitee, *departure);
    }
    const std::string leader = server.parties.leader_of(invitee);
    make_known_to_party(server, request.player, *inviter);
    show_party(server, leader);
    say(server, leader, invitee + " has joined your party.");
    say(server, invitee, "You have joined " + leader + "'s party.");
}

void handle_party_invite_decline(const Request& request) {
    const PlayerRecord* inviter = named_player(request, "to");
    if (!inviter || !is_invited_by(*inviter, request)) return;
    request.server.party_invitations.decline(inviter->name(), request.id());
    say(request.server, inviter->name(), request.id() + " declined your party invite.");
}

void handle_party_kick(const Request& request) {
    if (!request.server.parties.leads(request.id())) {
        return log_line("[PARTY][KICK][SKIP] {} has no party.", request.id());
    }
    const PlayerRecord* target = named_member(request);
    if (!target) {
        return log_line("[PARTY][KICK][SKIP] target={} not in party or is leader.", spelled(request, "target"));
    }
    const std::string& name = target->name();
    leave_fight(request.server, name, request.now);
    const auto departure = request.server.parties.remove(name);
    if (!departure) return;
    show_departure(request.server, name, *departure, "has been removed from");
    say(request.server, name, "You have been removed from " + request.id() + "'s party.");
}

void handle_party_leave(const Request& request) {
    if (request.server.parties.leader_of(request.id()).empty()) {
        return log_line("[PARTY][LEAVE][SKIP] {} not in a party.", request.id());
    }
    leave_fight(request.server, request.id(), request.now);
    leave_party(request.server, request.id());
    request.reply(system_line("You left the party."));
}

void handle_party_promote(const Request& request) {
    const PlayerRecord* target = named_member(request);
    if (!target) return;
    leave_fight(request.server, request.id(), request.now);
    request.server.parties.promote(target->name());
    say(request.server, target->name(), "You are now the party leader.");
    request.reply(system_line("You have promoted " + target->name() + " to party leader."));
    show_party(request.server, target->name());
}

void handle_party_disband(const Request& request) {
    if (!request.server.parties.leads(request.id())) {
        return log_line("[PARTY][DISBAND][SKIP] no party for {}", request.id());
    }
    leave_fight(request.server, request.id(), request.now);
    for (const std::string& member : request.server.parties.disband(request.id())) {
        show_no_party(request.server, member, request.id());
        const bool led = member == request.id();
        say(request.server, member, led ? "You have disbanded your party." : "Your party has been disbanded.");
    }
}

void handle_party_sync_request(const Request& request) {
    const PartyTable& parties = request.server.parties;
    const std::vector<std::string>& members = parties.members(request.id());
    if (!members.empty()) request.reply(party_update(members.front(), members, parties.revision(members.front())));
}

void leave_party(GameServer& server, const std::string& player) {
    if (const auto departure = server.parties.remove(player)) show_departure(server, player, *departure);
}

} // namespace qm
