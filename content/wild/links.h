// The ways between the maps of the whole world.
#pragma once

#include "output/place.h"
#include <string>
#include <string_view>
#include <vector>

namespace wild {

struct Place {
    std::string_view map;
    int x, y;
};

// A way leads in both directions. Wide roads have several lanes, numbered from north to south or west to east.
struct Way {
    Place one, other;
    int lane = 0;
};

const std::vector<Way>& ways();

// The pad on `from` has this name: wendlemoor_potion, route1_route2_3.
std::string link_name(const Place& from, const Place& to, int lane);

void write_links(const output::Place& data);

}  // namespace wild
