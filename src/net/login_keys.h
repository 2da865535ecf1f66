// What each server gave at the last login of an account, for the next one. It tells the player from others who guess
// his password, so that they can't use up his tries.
#pragma once

#include <string>
#include <string_view>

#include "base/files.h"
#include "net/network_settings.h"

namespace qm {

// Empty when there is none.
std::string login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username);
void keep_login_key(const fs::path& save_folder, const HostAddress& server, std::string_view username,
                    std::string_view key);

} // namespace qm
