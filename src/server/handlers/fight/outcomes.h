// What the leader says has happened. The server keeps the members' hit points by it, and tells everybody the same.
#pragma once

namespace qm {

struct Request;

void handle_battle_resolved_action(const Request& request);
void handle_status_update(const Request& request);

// These three are passed on to the members of the fight.
void handle_battle_sync(const Request& request);
void handle_battle_log(const Request& request);
void handle_battle_ally_finished(const Request& request);

} // namespace qm
