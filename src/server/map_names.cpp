/*
 * Brings the many spellings of a map to one path under data/maps, and a text to its lookup key.
 */
#include "server/map_names.h"

#include "base/text.h"
#include "model/map_id.h"

namespace qm {
namespace {

std::string_view base_name(std::string_view text) {
    text = trim(text);
    if (const auto slash = text.find_last_of("/\\"); slash != std::string_view::npos) text.remove_prefix(slash + 1);
    // A leading dot isn't taken for an ending: "maps\Cave.json" gives "Cave", but ".json" stays as
    // it is.
    if (const auto dot = text.rfind('.'); dot != std::string_view::npos && dot != 0) text = text.substr(0, dot);
    return text;
}

} // namespace

std::string canonical_map_path(std::string_view text) {
    const std::string_view base = base_name(text);
    return "data/maps/" + std::string(base.empty() ? "wendlemoor" : base) + ".json";
}

std::string map_key(std::string_view text) { return MapId(text).text(); }

} // namespace qm
