#pragma once

#include <string>
#include <string_view>

namespace qm {

// A map's name for people: "data/maps/route2.json" is "Wendlemoor Route 2".
std::string map_title(std::string_view map);
// The title, and how one gets there from town: "Wendlemoor Route 1, past the east gate".
std::string map_directions(std::string_view map);

// Whether both mean the same map. Lists of maps name them by id, path or title, in any letter case.
bool same_map(std::string_view a, std::string_view b);

} // namespace qm
