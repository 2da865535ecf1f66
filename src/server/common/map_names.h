// One map under its two names: records and packets carry the path, in which the letter case is kept; everything that
// compares maps uses the key, the text of its MapId.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "model/map_id.h"

namespace qm {

inline const std::string START_MAP = STARTING_TOWN.wire_path();

// Clients may name maps that the server has never heard of, but not fill it with their names.
inline constexpr std::size_t LONGEST_MAP_NAME = 100;

// "Maps\Cont1.JSON" gives "data/maps/Cont1.json"; an empty text gives the start map.
std::string canonical_map_path(std::string_view text);

// "Maps\Cont1.JSON" gives "cont1"; an empty text stays empty.
std::string map_key(std::string_view text);

} // namespace qm
