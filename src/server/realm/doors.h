#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/clock.h"
#include "server/lines/outbox.h"
#include "server/store/map_grounds.h"

namespace qm {

// The doors that somebody opened or closed since the server started, by map. All others are as the map shows them.
class Doors {
public:
    // Whoever has opened a door has so long to walk in: nobody else can shut it before.
    static constexpr auto TIME_TO_WALK_IN = std::chrono::seconds(3);

    struct Door {
        Tile tile;
        bool open;
    };

    explicit Doors(Outbox& outbox) : outbox_(outbox) {}

    // Opens or shuts a door for a player, or for nobody with an empty name. Everybody on the map sees it change. Who
    // can't shut it yet is told that it is open.
    void set(std::string_view map_key, const Door& door, const std::string& player, Tick now);
    // Tells somebody who has just come to his map of its doors.
    void describe(const PlayerRecord& player) const;
    // How many doors of a map somebody has touched.
    std::size_t touched(std::string_view map_key) const { return on_map(map_key).size(); }
    // Whether the door on this tile is open; nothing where there is no door.
    std::optional<bool> is_open(std::string_view map_key, const MapGround& ground, Tile tile) const;

private:
    // Far more than all maps have. Clients may name any tile of any map, and the server forgets none.
    static constexpr std::size_t MOST = 20'000;

    struct Opening {
        std::string player;
        Tick when{};
    };
    struct Touched : Door {
        // The last two by different players. One of them is the last by anybody else, whoever asks.
        std::array<Opening, 2> openings;

        void note_opening(const std::string& player, Tick now);
        bool is_held_open_against(const std::string& player, Tick now) const;
    };

    Touched* touch(std::string_view map_key, const Door& door);
    // In the order in which they were first touched.
    const std::vector<Touched>& on_map(std::string_view map_key) const;

    Outbox& outbox_;
    std::unordered_map<std::string, std::vector<Touched>> doors_;
    std::size_t count_ = 0;
};

} // namespace qm
