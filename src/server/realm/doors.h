#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/lines/outbox.h"
#include "server/store/map_grounds.h"

namespace qm {

// The doors that somebody opened or closed since the server started, by map. All others are as the map shows them.
class Doors {
public:
    struct Door {
        Tile tile;
        bool open;
    };

    explicit Doors(Outbox& outbox) : outbox_(outbox) {}

    // Everybody on the map sees it.
    void set(std::string_view map_key, const Door& door);
    // To somebody who has just come to his map.
    void describe(const PlayerRecord& player) const;
    // In the order in which they were first touched.
    const std::vector<Door>& on_map(std::string_view map_key) const;
    // Nothing where there is no door.
    std::optional<bool> is_open(std::string_view map_key, const MapGround& ground, Tile tile) const;

private:
    // Far more than all maps have. Clients may name any tile of any map, and the server forgets none.
    static constexpr std::size_t MOST = 20'000;

    Outbox& outbox_;
    std::unordered_map<std::string, std::vector<Door>> doors_;
    std::size_t count_ = 0;
};

} // namespace qm
