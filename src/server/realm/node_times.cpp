/*
 * Remembers who holds which gathering node and until when, in one list ordered by when each entry
 * was set. New and recalled entries both go through set(), which keeps one entry for a node and
 * applies the limits. Entries that have run out stay until the next set(), so the readers compare
 * the time themselves.
 */
#include "server/realm/node_times.h"

#include <algorithm>

#include "server/common/address.h"

namespace qm {

bool NodeTimes::is_anothers(const Node& node, std::string_view player, Tick now) const {
    const auto known = std::ranges::find(entries_, node, &Entry::node);
    return known != entries_.end() && known->until > now && known->owner.player != player;
}

// Replaces an entry without asking whose it is, so is_anothers() has to be asked first. An `until`
// that isn't after `now` just frees the node.
std::vector<NodeTimes::Entry> NodeTimes::set(const Node& node, Tick until, const Owner& owner, Tick now) {
    std::erase_if(entries_, [&](const Entry& entry) { return entry.until <= now || entry.node == node; });
    if (until <= now) return {};
    entries_.push_back({node, until, owner});

    std::vector<Entry> freed;
    const auto make_room = [&](std::ptrdiff_t most, const auto& is_his) {
        // Removing one entry is enough, because a call adds only one: with a limit of 3, the
        // fourth entry pushes out the player's first.
        if (std::ranges::count_if(entries_, is_his) <= most) return;
        const auto oldest = std::ranges::find_if(entries_, is_his);
        freed.push_back(*oldest);
        entries_.erase(oldest);
    };
    make_room(most_of_one_player_, [&](const Entry& entry) { return entry.owner.player == owner.player; });
    // The server's own machine may stand for all players of a tunnel.
    if (is_this_machine(owner.ip)) return freed;
    make_room(MOST_OF_ONE_ADDRESS, [&](const Entry& entry) { return entry.owner.ip == owner.ip; });
    return freed;
}

json::object NodeTimes::of_player(const std::string& player, Moment now) const {
    json::object maps;
    for (const Entry& entry : entries_) {
        if (entry.owner.player != player || entry.until <= now.tick) continue;
        // A map seen for the first time starts as null and becomes an object with its first node.
        json::value& nodes = maps[entry.node.map];
        (nodes.is_object() ? nodes.get_object() : nodes.emplace_object())[entry.node.key] = now.ms_at(entry.until);
    }
    return maps;
}

void NodeTimes::recall(const json::object& record, const Owner& owner, Moment now) {
    for (const auto& [map, nodes] : record) {
        if (!nodes.is_object()) continue;
        for (const auto& [key, time] : nodes.get_object()) {
            const Node node{map, key};
            // Carries wall time over to ticks: a record that says 1,060,000 when the clock stands
            // at 1,000,000 ends 60 seconds from now. A value that can't be read counts as 0, which
            // is long past, and set() then adds nothing.
            const Tick until = now.tick + std::chrono::milliseconds(as_int(time).value_or(0) - now.ms());
            const auto known = std::ranges::find(entries_, node, &Entry::node);
            if (known == entries_.end() || known->until < until) set(node, until, owner, now.tick);
        }
    }
}

json::object NodeTimes::of_map(const std::string& map, Moment now) const {
    json::object times;
    for (const Entry& entry : entries_) {
        if (entry.node.map == map && entry.until > now.tick) times[entry.node.key] = now.ms_at(entry.until);
    }
    return times;
}

} // namespace qm
