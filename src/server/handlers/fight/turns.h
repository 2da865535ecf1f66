// Whose turn it is: the choices that are made in it, and how the next one is named.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/json.h"

namespace qm {

class Fight;
class GameServer;
struct Request;

void handle_battle_active_turn(const Request& request);
void handle_battle_action(const Request& request);
void handle_battle_action_forward(const Request& request);

// Tells everybody the order and the running turn. `flag`, when there is one, says why.
void repeat_turn(GameServer& server, Fight& fight, std::string_view flag = {});
// The turn moves on at once; its announcement, which carries `details`, waits for the pause.
void hand_turn_on(GameServer& server, Fight& fight, const std::vector<std::string>& dropped, json::object details,
                  Tick now);
// Somebody is no longer in the fight, and the others go on without him.
void go_on_without(GameServer& server, Fight& fight, const std::string& member);

// Names the next actor wherever the pause is over.
void announce_turns(GameServer& server, Tick now);
// Passes over a choice whose outcome the leader has owed for too long. Once a second.
void watch_turns(GameServer& server, Tick now);

} // namespace qm
