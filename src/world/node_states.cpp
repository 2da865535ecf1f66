#include "world/node_states.h"

#include <algorithm>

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

void NodeStates::map_shown(const MapId& id, const MapDocument& map) {
    constexpr std::int64_t A_DAY_MS = 86'400'000;
    rests_.clear();
    for (const auto& [x, y, cell] : map.interactive()) {
        const NodeCell* node = cell.node();
        if (!node) continue;
        const std::int64_t rest = std::min(std::max(node->respawn_ms, node->failure_ms), A_DAY_MS);
        rests_[node_key({id, {x, y}})] = std::chrono::milliseconds(rest);
    }
}

std::optional<std::chrono::milliseconds> NodeStates::longest_rest(const std::string& key) const {
    const auto node = rests_.find(key);
    return node == rests_.end() ? std::nullopt : std::optional(node->second);
}

} // namespace qm
