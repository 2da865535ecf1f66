#include "server/realm/node_times.h"

namespace qm {
namespace {

constexpr std::int64_t SWEEP_EVERY_MS = 1000;

} // namespace

void NodeTimes::set(const Node& node, std::int64_t until, const std::string& player, std::int64_t now_ms) {
    drop_expired(now_ms);
    forget(node);
    if (until <= now_ms) return;
    entries_[node] = {until, player};
    std::vector<Node>& his = of_player_[player];
    his.push_back(node);
    if (his.size() > MOST_OF_ONE_PLAYER) forget(his.front());
}

std::int64_t NodeTimes::until(const Node& node) const {
    const auto entry = entries_.find(node);
    return entry == entries_.end() ? 0 : entry->second.until;
}

json::object NodeTimes::of_map(const std::string& map, std::int64_t now_ms) const {
    json::object times;
    for (auto entry = entries_.lower_bound({map, ""}); entry != entries_.end() && entry->first.map == map; ++entry) {
        if (entry->second.until > now_ms) times[entry->first.key] = entry->second.until;
    }
    return times;
}

// Takes a copy, since the node may be one of those that go here.
void NodeTimes::forget(Node node) {
    const auto entry = entries_.find(node);
    if (entry == entries_.end()) return;
    const auto his = of_player_.find(entry->second.player);
    std::erase(his->second, node);
    if (his->second.empty()) of_player_.erase(his);
    entries_.erase(entry);
}

void NodeTimes::drop_expired(std::int64_t now_ms) {
    if (now_ms < next_sweep_) return;
    next_sweep_ = now_ms + SWEEP_EVERY_MS;
    for (auto next = entries_.begin(); next != entries_.end();) {
        const auto entry = next++;
        if (entry->second.until <= now_ms) forget(entry->first);
    }
}

} // namespace qm
