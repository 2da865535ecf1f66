#include "model/map_title.h"

#include <array>
#include <utility>

#include "base/text.h"
#include "model/map_id.h"

namespace qm {
namespace {

constexpr std::pair<std::string_view, std::string_view> TITLES[] = {
    {"caveroute1", "Serpents Path 1"},
    {"caveroute2", "Serpents Path 2"},
    {"caveroute3", "Serpents Path 3"},
    {"route1", "Wendlemoor Route 1"},
    {"route2", "Wendlemoor Route 2"},
    {"route3", "Wendlemoor Route 3"},
    {"cave1", "Serpents Cave"},
    {"forest", "Firefly Forest"},
    {"wendlemoorinn", "Wendlemoor Inn"},
    {"potion", "Wendlemoor Potions"},
    {"armor", "Wendlemoor Armory"},
    {"weapons", "Wendlemoor Weapons"},
    {"wm_blacksmith", "Wendlemoor Blacksmith"},
    {"wm_crafting", "Wendlemoor Craft & Cook"},
};

std::string comparable(std::string_view name) {
    const std::string plain = replace_all(lower(name), "_", " ");
    return plain == "wendlamoor potions" ? "wendlemoor potions" : plain; // an old spelling
}

} // namespace

std::string map_title(std::string_view map) {
    const std::string_view name = map_name_in(map);
    if (name.empty()) return "Unknown";
    for (const auto& [id, title] : TITLES) {
        if (id == name) return std::string(title);
    }
    return title_case(replace_all(std::string(name), "_", " "));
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
