// The fingerprint of each folder's sources, made while the program is built.
#pragma once

#include <map>
#include <string_view>

namespace output {

extern const std::map<std::string_view, std::string_view> FINGERPRINTS; // by folder

} // namespace output
