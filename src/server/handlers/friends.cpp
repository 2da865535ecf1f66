/*
 * Lets one player ask another for friendship and carries the answer back. A request is opened in
 * server.friend_requests through ask, and an answer counts only while it is open there. Accepting
 * changes the lists of both players, so both must be online at that moment.
 */
#include "server/handlers/friends.h"

#include "server/handlers/chat.h"
#include "server/handlers/request.h"
#include "server/realm/friends.h"

namespace qm {
namespace {

// Looking first keeps a name from being listed twice, also when only one of the two had the other
// in his list.
void befriend(PlayerRecord& player, const std::string& name) {
    if (!has_friend(player, name)) player.edit_array("friends").emplace_back(name);
}

void send_friend_list(GameServer& server, const PlayerRecord& player) {
    server.outbox.send_to(player.name(),
                          json::object{{"type", "friend_list"}, {"friends", json::value_from(friends_of(player))}});
}

// Who is meant by "from": somebody else who is online.
PlayerRecord* asking_player(const Request& request) {
    return request.server.players.find(text_or(request.packet, "from", ""));
}

} // namespace

void handle_friend_request(const Request& request) {
    GameServer& server = request.server;
    if (is_muted(request)) return;
    const std::string typed = text_or(request.packet, "target", "");
    const PlayerRecord* target = meant_player(server, typed);
    if (!target) return request.reply(server_line("Friend request failed: '" + typed + "' is offline."));
    if (target == &request.player) return request.reply(server_line("You cannot friend yourself."));
    // From here on the name in the record counts, not what was typed.
    const std::string& name = target->name();
    if (has_friend(request.player, name)) {
        return request.reply(server_line(name + " is already in your friends list."));
    }
    if (const auto wait = server.friend_requests.wait(request.id(), name, request.now.tick); wait > 0s) {
        return request.reply(server_line(fmt::format("Friend request already sent. Try again in {}s.", wait.count())));
    }
    // An empty answer means that the request is now open; otherwise it is the reason for the
    // refusal, meant for the player.
    if (const std::string reason = ask(request, server.friend_requests, name); !reason.empty()) {
        return request.reply(server_line(reason));
    }
    server.outbox.send_to(name, json::object{{"type", "friend_request"},
                                             {"from", request.id()},
                                             {"from_name", display_name(server, request.player)}});
    request.reply(server_line("Friend request sent to " + name + "."));
}

void handle_friend_accept(const Request& request) {
    GameServer& server = request.server;
    PlayerRecord* inviter = asking_player(request);
    if (!inviter) return request.reply(server_line("Friend accept failed: inviter is offline."));
    // Without an open request nothing happens, or a client could put itself on the list of anybody
    // who is online.
    if (!server.friend_requests.is_open(inviter->name(), request.id())) return;
    // Settled before the lists change, so a second accept for the same request stops at the check
    // above.
    server.friend_requests.settle(inviter->name(), request.id());

    befriend(request.player, inviter->name());
    befriend(*inviter, request.id());
    request.reply(server_line("You are now friends with " + inviter->name() + "."));
    server.outbox.send_to(inviter->name(), server_line(request.id() + " accepted your friend request."));
    send_friend_list(server, request.player);
    send_friend_list(server, *inviter);
}

void handle_friend_decline(const Request& request) {
    Requests& requests = request.server.friend_requests;
    const PlayerRecord* inviter = asking_player(request);
    // Unlike an accept, a decline that finds nobody or no open request gets no reply.
    if (!inviter || !requests.is_open(inviter->name(), request.id())) return;
    requests.decline(inviter->name(), request.id());
    request.server.outbox.send_to(inviter->name(), server_line(request.id() + " declined your friend request."));
}

} // namespace qm
