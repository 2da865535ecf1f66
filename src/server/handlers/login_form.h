// What the login form sends and reads, whether somebody registers or logs in.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "server/handlers/request.h"

namespace qm {

// A name or password as it counts: without the blanks around it.
std::string credential(const json::object& packet, std::string_view key);
std::string user_name(const json::object& packet);

void answer(GameServer& server, Session& session, std::string_view type, bool success, json::object data);
// The end of a refusal that doesn't last.
std::string try_later(std::chrono::milliseconds wait);

} // namespace qm
