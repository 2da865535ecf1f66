/*
 * Reduces a map's spellings to one bare name, which MapId lowers once on construction so that
 * comparing and hashing work on plain text.
 */
#include "model/map_id.h"

#include <algorithm>

#include "base/text.h"

namespace qm {

std::string_view map_name_in(std::string_view spelling) {
    std::string_view name = trim(spelling);
    name.remove_prefix(name.find_last_of("/\\") + 1); // npos + 1 is 0
    // std::min keeps the start from wrapping below 0 for names shorter than five letters.
    if (equal_ignoring_case(name.substr(name.size() - std::min<std::size_t>(5, name.size())), ".json")) {
        name.remove_suffix(5);
    }
    // A dot in front is part of the name and stays.
    if (const auto dot = name.rfind('.'); dot != std::string_view::npos && dot > 0) name = name.substr(0, dot);
    return name;
}

MapId::MapId(std::string_view spelling) : text_(lower(map_name_in(spelling))) {}

MapId MapId::winter_variant() const {
    MapId variant;
    variant.text_ = text_ + "_winter";
    return variant;
}

} // namespace qm
