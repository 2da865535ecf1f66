#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// Until when the places where people gather are empty, or taken. Clients name the nodes, so each player has only so
// many entries, and his oldest makes room.
class NodeTimes {
public:
    static constexpr std::size_t MOST_OF_ONE_PLAYER = 200;

    struct Node {
        std::string map, key;
        auto operator<=>(const Node&) const = default;
    };

    void set(const Node& node, Tick until, const std::string& player, Tick now);
    // The nodes of a player as his record keeps them beyond a restart: map key to node to a time of the wall clock.
    json::object of_player(const std::string& player, Moment now) const;
    // Takes a player's nodes back from his record. An entry that ends later stays.
    void recall(const json::object& record, const std::string& player, Moment now);
    // The nodes of a map that have not run out, as packets tell them: node to a time of the wall clock, in
    // milliseconds.
    json::object of_map(const std::string& map, Moment now) const;

private:
    struct Entry {
        Tick until;
        std::string player;
    };
    void forget(Node node);
    void drop_expired(Tick now);

    std::map<Node, Entry> entries_;
    std::map<std::string, std::vector<Node>> of_player_; // the oldest first
    Tick next_sweep_{};
};

} // namespace qm
