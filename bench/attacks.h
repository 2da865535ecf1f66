#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "measured_server.h"

namespace qm {

// What strangers may try with clients that say what they like.
struct Attack {
    std::string_view name;
    // Goes on until the given time, or until there is nothing left to try. Returns what the attacker has reached that
    // he must not, or nothing.
    std::string (*run)(const MeasuredServer& server, Tick end);
};
std::span<const Attack> attacks();

// Who has to have an account beforehand: attackers, a bystander, and a game master.
std::vector<std::string> names_in_attacks();
ServerProcess::Environment settings_for_attacks();

} // namespace qm
