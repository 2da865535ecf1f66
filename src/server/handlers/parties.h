// What players do with their parties, and who hears of it.
#pragma once

#include <string>

namespace qm {

class GameServer;
struct Request;

void handle_party_invite(const Request& request);
void handle_party_invite_accept(const Request& request);
void handle_party_invite_decline(const Request& request);
void handle_party_kick(const Request& request);
void handle_party_leave(const Request& request);
void handle_party_promote(const Request& request);
void handle_party_disband(const Request& request);
void handle_party_sync_request(const Request& request);

// Takes somebody out of his party and tells everybody whom it concerns: at logout, and when the game's staff locks him
// up. `leave_fight` comes first.
void leave_party(GameServer& server, const std::string& player);

} // namespace qm
