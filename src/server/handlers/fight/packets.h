// What the handlers of a fight share: whose word counts, and how fighters are named.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

class Fight;
class GameServer;
struct Request;

// The sender's fight, unless the packet names another one.
Fight* own_fight(const Request& request);
// The sender's fight, as `own_fight` finds it; nullptr when somebody else leads it.
Fight* led_fight(const Request& request);

// The id in an entry of a list of fighters, or in a field that names one; empty when there is none.
std::string fighter_id(const json::value* entry);

// The first list of enemies under these keys that holds anything. Throws when it is longer than any fight's, or its
// names are.
const json::array& enemy_list(const json::object& packet, std::initializer_list<std::string_view> keys);

// The enemies that are out of the fight by "drop_ids", "dead_ids" and "remove_ids"; `nested` is asked where `flat` is
// silent.
std::vector<std::string> dropped_enemies(const Fight& fight, const json::object& flat, const json::object& nested);

// Sends the packet to all members of the fight, or to all but `except`.
void tell_members(GameServer& server, const Fight& fight, json::object packet, const std::string& except = "");

} // namespace qm
