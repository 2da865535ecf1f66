// What each server gave at the last login of an account, for the next one. It tells the player from others who guess
// his password, so that they can't use up his tries.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "net/network_settings.h"

namespace qm {

// Empty when there is none.
std::string login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username);
void keep_login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username,
                    std::string_view key);
// Before all others comes the server by which somebody has last logged in from here.
void put_known_first(const fs::path& save_folder, std::vector<HostAddress>& servers);

} // namespace qm
