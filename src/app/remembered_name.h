// "Remember me": the name of who logged in last, and never his password.
#pragma once

#include <optional>
#include <string>

#include "base/files.h"

namespace qm {

std::optional<std::string> remembered_name(const fs::path& save_folder);
// Without a name, the old one is forgotten. A failure is logged, and keeps nobody from playing.
void remember_name(const fs::path& save_folder, const std::optional<std::string>& name);

} // namespace qm
