// How a fight begins, and begins anew when more enemies come.
#pragma once

namespace qm {

struct Request;

void handle_battle_enemies(const Request& request);
void handle_battle_start(const Request& request);
void handle_battle_reinforce(const Request& request);

} // namespace qm
