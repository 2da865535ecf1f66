#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

namespace qm {

inline constexpr std::size_t SHORTEST_NAME = 3, SHORTEST_PASSWORD = 4; // in characters

// 3 to 20 ASCII letters, digits or underscores: what may become a file name. The server insists on it, and the client
// says so before it asks for hair and class.
inline bool valid_username(std::string_view name) {
    return name.size() >= SHORTEST_NAME && name.size() <= 20 && std::all_of(name.begin(), name.end(), [](char c) {
               return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
           });
}

inline constexpr const char* USERNAME_RULE = "Username must be 3-20 chars [A-Z a-z 0-9 _].";

} // namespace qm
