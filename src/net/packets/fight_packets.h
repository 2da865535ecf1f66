// A fight between the line and its rules: the packets of its turns stand in fight_packets.cpp, its start and its ends,
// where the real player is written, in fight_start.cpp and fight_ends.cpp.
#pragma once

#include <vector>

#include "net/packets/packet_handlers.h"

namespace qm {

struct Lineup;

// Asks the server for a fight of the local player's party. False when he can't.
bool ask_for_fight(const Incoming& in, const std::vector<Monster>& enemies, std::vector<Monster> reserves);
void begin_fight(const Incoming& in, const Lineup& lineup);
// Forgets a fight that was asked for, since the server never answered.
void give_up_fight(const Incoming& in);
// Moves the deadlines: once a frame, and behind every packet of the fight.
void update_fight(const Incoming& in);
void close_recap(const Incoming& in);
// Takes those out of the fight who are no longer in the party.
void follow_party(const Incoming& in);
// Reports that the local player has woken at the inn.
void report_revival(const Incoming& in);

void handle_battle_enemies(const Incoming& in);
void handle_battle_start(const Incoming& in);
void handle_battle_turn_queue(const Incoming& in);
void handle_battle_active_turn(const Incoming& in);
void handle_battle_action(const Incoming& in);
void handle_battle_resolved_action(const Incoming& in);
void handle_status_update(const Incoming& in);
void handle_battle_sync(const Incoming& in);
void handle_battle_reinforce(const Incoming& in);
void handle_battle_update_state(const Incoming& in);

void handle_battle_victory(const Incoming& in);
void handle_victory_dismiss(const Incoming& in);
void handle_battle_end(const Incoming& in);
void handle_battle_flee(const Incoming& in);
void handle_battle_member_left(const Incoming& in);

// The running fight, unless the packet names another one. The log then says so, under these tags.
Battle* battle_meant(const Incoming& in, std::string_view tags);

} // namespace qm
