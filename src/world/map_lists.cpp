#include "world/map_lists.h"

#include <algorithm>

#include "base/json.h"
#include "base/log.h"
#include "model/map_title.h"

namespace qm {

MapList::MapList(const Assets& assets, std::string_view path) {
    guarded("[MAP][LIST][WARN]", [&] {
        const json::value table = assets.read_json(path);
        if (!table.is_array()) throw JsonError(std::string(path) + " is no list");
        for (const json::value& entry : table.get_array()) {
            if (const auto name = as_text(entry)) maps_.insert(MapId(*name));
        }
    });
    maps_.erase(MapId());
}

bool MapList::has(const MapId& map) const {
    return std::any_of(maps_.begin(), maps_.end(), [&](const MapId& one) { return same_map(one.text(), map.text()); });
}

std::string MapList::text() const {
    std::string names;
    for (const MapId& map : maps_) names += (names.empty() ? "" : ", ") + map.text();
    return names;
}

MapLists::MapLists(const Assets& assets)
    : dark_(assets, "always_dark_maps.json"),
      day_(assets, "night_excluded_maps.json"),
      dry_(assets, "cloud_excluded_maps.json"),
      firefly_(assets, "firefly_maps.json") {
    const std::string fireflies = firefly_.text(), dark = dark_.text();
    write_log_line(fireflies.empty() ? "[FIREFLY] no allow-list (feature idle)"
                                     : "[FIREFLY] allow-list loaded: " + fireflies);
    write_log_line(dark.empty() ? "[NIGHT][FORCE] no always-dark list (feature idle)"
                                : "[NIGHT][FORCE] always-dark list loaded: " + dark);
}

MapNature MapLists::nature(const MapId& map) const {
    return {.always_dark = dark_.has(map),
            .always_day = day_.has(map),
            .dry = dry_.has(map),
            .fireflies = firefly_.has(map)};
}

} // namespace qm
