// "Remember me": the name of who logged in last, and never his password.
#pragma once

#include <optional>
#include <string>

#include "base/files.h"

namespace qm {

std::optional<std::string> remembered_name(const fs::path& save_folder);
// Nothing forgets the name. A failure is logged, and keeps nobody from playing.
void remember_name(const fs::path& save_folder, const std::optional<std::string>& name);

} // namespace qm
