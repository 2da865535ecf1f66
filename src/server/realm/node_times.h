#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

// Until when the places where people gather are empty, or taken: map key to node to a time of the wall clock, in
// milliseconds. Clients name the nodes, so each player has only so many entries, and his oldest makes room.
class NodeTimes {
public:
    static constexpr std::size_t MOST_OF_ONE_PLAYER = 200;

    struct Node {
        std::string map, key;
        auto operator<=>(const Node&) const = default;
    };

    void set(const Node& node, std::int64_t until, const std::string& player, std::int64_t now_ms);
    // 0 when nothing is known.
    std::int64_t until(const Node& node) const;
    // What has not run out on this map.
    json::object of_map(const std::string& map, std::int64_t now_ms) const;

private:
    struct Entry {
        std::int64_t until;
        std::string player;
    };
    void forget(Node node);
    void drop_expired(std::int64_t now_ms);

    std::map<Node, Entry> entries_;
    std::map<std::string, std::vector<Node>> of_player_; // the oldest first
    std::int64_t next_sweep_ = 0;
};

} // namespace qm
