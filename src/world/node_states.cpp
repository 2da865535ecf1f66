#include "world/node_states.h"

#include "rules/gathering.h"

namespace qm {
namespace {

// Word that a tree has fallen may come a little after its cutter's time is up.
constexpr auto FALL_AWAITED = 300ms;

} // namespace

bool NodeStates::is_free(const Place& place, Tick now) const {
    const std::string key = node_key(place);
    return !is_own(key) && !is_empty(key, now) && now >= mirror_.node_taken_until(key).value_or(now);
}

bool NodeStates::looks_ready(const Place& place, const NodeCell& node, std::string_view season, Tick now) const {
    const std::string key = node_key(place);
    if (is_own(key)) return true;
    // A tree keeps its crown while somebody else cuts it, or the crown would vanish and come back to fall.
    const std::optional<Tick> taken = mirror_.node_taken_until(key);
    if (node.skill == "woodcutting" && taken && now < *taken + FALL_AWAITED) return true;
    return !is_empty(key, now) && season_refusal(node, season).empty();
}

} // namespace qm
