// What an outdoor map shows below its last row.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "maps/foreground.h"
#include "paint/canvas.h"

namespace town {

// The plan goes on with undergrowth, with water where there is water, and with the roads that leave by the pads of its
// last row.
std::vector<std::string> with_foreground(const std::vector<std::string_view>& plan,
                                         const std::vector<paint::Point>& pads = {});

} // namespace town
