#include "model/map_title.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/text.h"
#include "model/map_id.h"

namespace qm {
namespace {

struct KnownMap {
    std::string_view id, title;
    std::string_view way = ""; // for whoever comes from town
};
constexpr KnownMap MAPS[] = {
    {"caveroute1", "Serpents Path 1", "below Serpents Cave"},
    {"caveroute2", "Serpents Path 2", "beyond Path 1"},
    {"caveroute3", "Serpents Path 3", "beyond Path 2"},
    {"route1", "Wendlemoor Route 1", "past the east gate"},
    {"route2", "Wendlemoor Route 2", "east of Route 1"},
    {"route3", "Wendlemoor Route 3", "behind the forest"},
    {"cave1", "Serpents Cave", "north-east on Route 2"},
    {"forest", "Firefly Forest", "north of Route 2"},
    {"wendlemoorinn", "Wendlemoor Inn"},
    {"potion", "Wendlemoor Potions"},
    {"armor", "Wendlemoor Armory"},
    {"weapons", "Wendlemoor Weapons"},
    {"wm_blacksmith", "Wendlemoor Blacksmith"},
    {"wm_crafting", "Wendlemoor Craft & Cook"},
};

const KnownMap* find_map(std::string_view id) {
    const auto found = std::ranges::find(MAPS, id, &KnownMap::id);
    return found == std::end(MAPS) ? nullptr : found;
}

std::string comparable(std::string_view name) {
    const std::string plain = replace_all(lower(name), "_", " ");
    return plain == "wendlamoor potions" ? "wendlemoor potions" : plain; // an old spelling
}

} // namespace

std::string map_title(std::string_view map) {
    const std::string_view name = map_name_in(map);
    if (name.empty()) return "Unknown";
    if (const KnownMap* known = find_map(name)) return std::string(known->title);
    return title_case(replace_all(std::string(name), "_", " "));
}

std::string map_directions(std::string_view map) {
    const KnownMap* known = find_map(map_name_in(map));
    return known && !known->way.empty() ? fmt::format("{}, {}", known->title, known->way) : map_title(map);
}

bool same_map(std::string_view a, std::string_view b) {
    const auto names = [](std::string_view map) {
        const std::string name = lower(map_name_in(map));
        return std::array{comparable(name), comparable(map_title(name))};
    };
    if (map_name_in(a).empty() || map_name_in(b).empty()) return false;
    for (const std::string& one : names(a)) {
        for (const std::string& other : names(b)) {
            if (one == other) return true;
        }
    }
    return false;
}

} // namespace qm
