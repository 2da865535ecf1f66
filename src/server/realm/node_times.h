#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// Until when the places where people gather are empty, or taken. Whoever comes first has a place until then. Nobody has
// the whole world: who takes too many makes room by the oldest, which is free again.
class NodeTimes {
public:
    static constexpr std::ptrdiff_t MOST_OF_ONE_ADDRESS = 60;

    explicit NodeTimes(std::ptrdiff_t most_of_one_player) : most_of_one_player_(most_of_one_player) {}

    struct Node {
        std::string map, key;
        bool operator==(const Node&) const = default;
    };
    struct Owner {
        std::string player, ip;
    };

    struct Entry {
        Node node;
        Tick until;
        Owner owner;
    };

    bool is_anothers(const Node& node, std::string_view player, Tick now) const;
    // Returns what has made room.
    std::vector<Entry> set(const Node& node, Tick until, const Owner& owner, Tick now);
    // The nodes of a player as his record keeps them beyond a restart: map key to node to a time of the wall clock.
    json::object of_player(const std::string& player, Moment now) const;
    // Takes a player's nodes back from his record. An entry that ends later stays.
    void recall(const json::object& record, const Owner& owner, Moment now);
    // The nodes of a map that have not run out, as packets tell them: node to a time of the wall clock, in
    // milliseconds.
    json::object of_map(const std::string& map, Moment now) const;

private:
    std::ptrdiff_t most_of_one_player_;
    std::vector<Entry> entries_; // the oldest first
};

} // namespace qm
