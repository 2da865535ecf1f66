// Made while building, from the sources as they are then.
#pragma once

#include <map>
#include <string_view>

namespace output {

extern const std::map<std::string_view, std::string_view> FINGERPRINTS; // by folder

} // namespace output
