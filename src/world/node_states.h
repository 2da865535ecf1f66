#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "model/map_document.h"
#include "net/picture/world_mirror.h"

namespace qm {

// Which gathering nodes have something to give. Until when one is empty stands in the mirror, whoever has emptied it;
// here is only added at which ones the local player is at work himself.
class NodeStates {
public:
    explicit NodeStates(const WorldMirror& mirror) : mirror_(mirror) {}

    // Whether the node is neither empty nor in somebody's hands.
    bool is_free(const Place& place, Tick now) const;
    // Whether the node shows its ore, crown or berries. The one at which the local player works does until he is done,
    // though it is empty for all others.
    bool looks_ready(const Place& place, const NodeCell& node, std::string_view season, Tick now) const;

    // Takes in which nodes the map has.
    void map_shown(const MapId& id, const MapDocument& map);
    // How long the node with this key gives nothing, as the map says; nothing when it has no such node.
    std::optional<std::chrono::milliseconds> longest_rest(const std::string& key) const;

    // The local player begins or ends his work at the node with this key. It also ends when somebody else is heard to
    // have emptied the node.
    void begin_own(const std::string& key) { own_.insert(key); }
    void end_own(const std::string& key) { own_.erase(key); }
    bool is_own(const std::string& key) const { return own_.contains(key); }

private:
    bool is_empty(const std::string& key, Tick now) const { return now < mirror_.node_empty_until(key).value_or(now); }

    const WorldMirror& mirror_;
    std::map<std::string, std::chrono::milliseconds> rests_; // of the map that is shown
    std::set<std::string> own_;
};

} // namespace qm
