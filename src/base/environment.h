// The environment itself, for what is no setting of the game and for those who change it. Texts are UTF-8 on every
// system.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

// The variable's value, which may be empty; nothing when it isn't set.
std::optional<std::string> environment_variable(const char* name);
bool set_environment_variable(const std::string& name, const std::string& value);

// A path that came as text. By itself a path takes text to be in the system's own letters, which aren't UTF-8 on
// Windows.
inline std::filesystem::path path_from(std::string_view text) { return std::u8string(text.begin(), text.end()); }

} // namespace qm
