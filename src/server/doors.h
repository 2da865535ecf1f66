#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/map_grounds.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Request;

// The doors that somebody opened or closed since the server started, by map. All others are as the map shows them.
class Doors {
public:
    struct Door {
        Tile tile;
        bool open;
    };

    void set(std::string_view map_key, const Door& door);
    // In the order in which they were first touched.
    const std::vector<Door>& on_map(std::string_view map_key) const;
    // Nothing where there is no door.
    std::optional<bool> is_open(std::string_view map_key, const MapGround& ground, Tile tile) const;

private:
    // Far more than all maps have. Clients may name any tile of any map, and the server forgets none.
    static constexpr std::size_t MOST = 20'000;

    std::unordered_map<std::string, std::vector<Door>> doors_;
    std::size_t count_ = 0;
};

// Everybody on the map sees it.
void set_door(GameServer& server, std::string_view map_key, const Doors::Door& door);

void handle_door_state(const Request& request);

// For somebody who has just come to his map.
void send_door_states(GameServer& server, const PlayerRecord& player);

} // namespace qm
