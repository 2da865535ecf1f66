#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "engine/font.h"

namespace qm {

// The text in lines of this width. When there are more than `most`, the last one that is left ends in "...".
std::vector<std::string> first_lines(const Font& font, std::string_view text, int width, std::size_t most);

} // namespace qm
