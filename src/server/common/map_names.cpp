/*
 * Gives a map's path, built around the name found in the text, or its key, taken from MapId.
 */
#include "server/common/map_names.h"

#include "model/map_id.h"

namespace qm {

std::string canonical_map_path(std::string_view text) {
    const std::string_view name = map_name_in(text);
    return name.empty() ? START_MAP : "data/maps/" + std::string(name) + ".json";
}

std::string map_key(std::string_view text) { return MapId(text).text(); }

} // namespace qm
