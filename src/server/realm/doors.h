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

    // Opens or shuts a door. Everybody on the map sees it.
    void set(std::string_view map_key, const Door& door);
    // Tells somebody who has just come to his map of its doors.
    void describe(const PlayerRecord& player) const;
    // The doors of a map that somebody has touched, in the order in which that first happened.
    const std::vector<Door>& on_map(std::string_view map_key) const;
    // Whether the door on this tile is open; nothing where there is no door.
    std::optional<bool> is_open(std::string_view map_key, const MapGround& ground, Tile tile) const;

private:
    // Far more than all maps have. Clients may name any tile of any map, and the server forgets none.
    static constexpr std::size_t MOST = 20'000;

    Outbox& outbox_;
    std::unordered_map<std::string, std::vector<Door>> doors_;
    std::size_t count_ = 0;
};

} // namespace qm
