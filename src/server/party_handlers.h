// What players do with their parties, and who hears of it.
#pragma once

#include <string>

#include "base/expiring_map.h"
#include "server/moment.h"

namespace qm {

class GameServer;
struct Request;

// From "inviter>invitee" to the time at which the invitation ends.
struct PartyInvitations : ExpiringMap<std::string, Tick, Tick> {
    static constexpr auto LIFETIME = std::chrono::seconds(30);
    PartyInvitations() : ExpiringMap(LIFETIME) {}
};

void handle_party_invite(const Request& request);
void handle_party_invite_accept(const Request& request);
void handle_party_invite_decline(const Request& request);
void handle_party_kick(const Request& request);
void handle_party_leave(const Request& request);
void handle_party_promote(const Request& request);
void handle_party_disband(const Request& request);

// Takes somebody out of his party and tells everybody whom it concerns: at logout, and when the game's staff locks him
// up. False when he had none.
bool leave_party(GameServer& server, const std::string& player);

} // namespace qm
