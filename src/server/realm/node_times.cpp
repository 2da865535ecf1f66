#include "server/realm/node_times.h"

namespace qm {
namespace {

constexpr auto SWEEP_EVERY = std::chrono::seconds(1);

} // namespace

void NodeTimes::set(const Node& node, Tick until, const std::string& player, Tick now) {
    drop_expired(now);
    forget(node);
    if (until <= now) return;
    entries_[node] = {until, player};
    std::vector<Node>& his = of_player_[player];
    his.push_back(node);
    if (his.size() > MOST_OF_ONE_PLAYER) forget(his.front());
}

json::object NodeTimes::of_player(const std::string& player, Moment now) const {
    json::object maps;
    const auto his = of_player_.find(player);
    if (his == of_player_.end()) return maps;
    for (const Node& node : his->second) {
        const Tick until = entries_.at(node).until;
        if (until <= now.tick) continue;
        json::value& nodes = maps[node.map];
        (nodes.is_object() ? nodes.get_object() : nodes.emplace_object())[node.key] = now.ms_at(until);
    }
    return maps;
}

void NodeTimes::recall(const json::object& record, const std::string& player, Moment now) {
    for (const auto& [map, nodes] : record) {
        if (!nodes.is_object()) continue;
        for (const auto& [key, time] : nodes.get_object()) {
            const Tick until = now.tick + std::chrono::milliseconds(as_int(time).value_or(0) - now.ms());
            const auto known = entries_.find({map, key});
            if (known == entries_.end() || known->second.until < until) set({map, key}, until, player, now.tick);
        }
    }
}

json::object NodeTimes::of_map(const std::string& map, Moment now) const {
    json::object times;
    for (auto entry = entries_.lower_bound({map, ""}); entry != entries_.end() && entry->first.map == map; ++entry) {
        if (entry->second.until > now.tick) times[entry->first.key] = now.ms_at(entry->second.until);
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

void NodeTimes::drop_expired(Tick now) {
    if (now < next_sweep_) return;
    next_sweep_ = now + SWEEP_EVERY;
    for (auto next = entries_.begin(); next != entries_.end();) {
        const auto entry = next++;
        if (entry->second.until <= now) forget(entry->first);
    }
}

} // namespace qm
