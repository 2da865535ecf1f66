#include "world/node_states.h"

#include "rules/gathering.h"

namespace qm {

bool NodeStates::is_free(const Place& place, Tick now) const {
    const std::string key = node_key(place);
    return !is_own(key) && !is_empty(key, now) && now >= mirror_.node_taken_until(key).value_or(now);
}

bool NodeStates::looks_ready(const Place& place, const NodeCell& node, std::string_view season, Tick now) const {
    const std::string key = node_key(place);
    return is_own(key) || (!is_empty(key, now) && season_refusal(node, season).empty());
}

} // namespace qm
