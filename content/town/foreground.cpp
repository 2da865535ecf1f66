#include "town/foreground.h"

#include <algorithm>

namespace town {

std::vector<std::string> with_foreground(const std::vector<std::string_view>& plan,
                                         const std::vector<paint::Point>& pads) {
    std::vector<std::string> rows(plan.begin(), plan.end());
    const int last = static_cast<int>(rows.size()) - 1;
    const auto leaves_by = [&](int x) {
        return std::any_of(pads.begin(), pads.end(), [&](paint::Point pad) { return pad.x == x && pad.y == last; });
    };
    constexpr std::string_view WATER = "~rl", OPEN = ".,;\"':fFbmv*_";
    std::string below = rows.back();
    for (int x = 0; x < static_cast<int>(below.size()); ++x) {
        if (leaves_by(x)) continue;
        // Nobody gets round the end of a road.
        if (OPEN.find(rows.back()[x]) != OPEN.npos) rows.back()[x] = 'x';
        below[x] = WATER.find(below[x]) != WATER.npos ? '~' : 'x';
    }
    rows.insert(rows.end(), maps::FOREGROUND, below);
    return rows;
}

} // namespace town
