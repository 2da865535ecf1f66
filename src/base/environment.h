// The environment itself, for what is no setting of the game and for those who change it. Texts are UTF-8 on every
// system.
#pragma once

#include <optional>
#include <string>

namespace qm {

// One that is set may be empty.
std::optional<std::string> environment_variable(const char* name);
bool set_environment_variable(const std::string& name, const std::string& value);

} // namespace qm
