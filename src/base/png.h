#pragma once

#include <cstdint>
#include <string_view>

namespace qm {

// Whether the file is a PNG picture of this size that every program can draw: all of it is there, and it unpacks to as
// many pixels as it says.
bool is_whole_png(std::string_view file, std::uint32_t width, std::uint32_t height);

} // namespace qm
