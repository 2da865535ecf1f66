#include "figures/map_title.h"

#include <array>
#include <utility>

#include "base/text.h"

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

std::string_view base_name(std::string_view map) {
    map = trim(map);
    if (const auto slash = map.find_last_of("/\\"); slash != std::string_view::npos) map.remove_prefix(slash + 1);
    if (const auto dot = map.rfind('.'); dot != std::string_view::npos && dot > 0) map = map.substr(0, dot);
    return map;
}

std::string comparable(std::string_view name) {
    const std::string plain = replace_all(lower(name), "_", " ");
    return plain == "wendlamoor potions" ? "wendlemoor potions" : plain; // an old spelling
}

} // namespace

std::string map_title(std::string_view map) {
    const std::string_view name = base_name(map);
    if (name.empty()) return "Unknown";
    for (const auto& [id, title] : TITLES) {
        if (id == name) return std::string(title);
    }
    return title_case(replace_all(std::string(name), "_", " "));
}

bool same_map(std::string_view a, std::string_view b) {
    const auto names = [](std::string_view map) {
        const std::string name = lower(base_name(map));
        return std::array{comparable(name), comparable(map_title(name))};
    };
    if (base_name(a).empty() || base_name(b).empty()) return false;
    for (const std::string& one : names(a)) {
        for (const std::string& other : names(b)) {
            if (one == other) return true;
        }
    }
    return false;
}

} // namespace qm
