#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "base/json.h"
#include "net/picture/place.h"

namespace qm {

// The hour of the game's day, and when it was heard: the server's clock goes on meanwhile.
struct ClockReading {
    static constexpr double SECONDS_OF_DAY = 86'400;
    static constexpr double PACE = 48; // the game's seconds in one second

    double time = 0; // seconds since the game's midnight
    Tick heard;
    bool first = true; // that this connection has told: it may be another server, whose hour is another

    double at(Tick now) const;
};

struct WeatherReport {
    std::string season = "winter";
    std::string mode = "snow"; // "rain", "snow" or "none"
    bool thunder = false;
    struct Outlook {
        std::string mode;
        std::chrono::milliseconds lasts{};
        bool thunder = false;
        bool operator==(const Outlook&) const = default;
    };
    std::vector<Outlook> forecast;
    Tick heard; // the forecast counts from here
    std::optional<WallTime> last_change, next_change, last_season, next_season;
    bool operator==(const WeatherReport&) const = default;
};

// One of the people who live in the game's world, moved by the server.
struct TownsmanState {
    std::string id, name;
    Place place;
    Direction facing = Direction::down;
    bool hidden = false; // at home for the night
    bool stationary = false;
    std::int64_t revision = 0;
};

// What packets call the gathering node at this place: "map:x:y".
std::string node_key(const Place& place);

// Somebody's work at a gathering node, as others see it.
struct Gathering {
    std::string skill, tool;
    std::chrono::milliseconds lasts{1'000};
};

struct FallingTree {
    Tile tile;
    double angle = 0, vx = 0, vy = 0;
    std::chrono::milliseconds lasts{800};
    std::int64_t icon = 0;
};

// The server's world as far as it was told: kept from the first packet after the connection, for a world that is built
// later or comes back to a map.
class WorldMirror {
public:
    // --- What is known ---

    const std::optional<ClockReading>& clock() const { return clock_; }
    const std::optional<WeatherReport>& weather() const { return weather_; }
    bool encounters_enabled() const { return encounters_enabled_; }

    using Doors = std::map<std::pair<std::int64_t, std::int64_t>, bool>; // by (x, y): open?
    const Doors& doors(const MapId& map) const;
    const std::map<std::string, TownsmanState>& townsmen() const { return townsmen_; }

    // Until when a gathering node, by its key, gives nothing, or is somebody else's.
    std::optional<Tick> node_empty_until(const std::string& key) const;
    std::optional<Tick> node_taken_until(const std::string& key) const;

    // --- What packets say. True, or a value, when it is news. ---

    bool read_clock(const json::object& packet, Tick now);
    bool read_weather(const json::object& packet, Tick now);
    void read_encounters(const json::object& packet);
    struct DoorNews {
        MapId map;
        Tile tile;
        bool open;
    };
    std::optional<DoorNews> read_door(const json::object& packet);
    // Opens or shuts a door by the local player's own hand, which is quicker than the server's word.
    void set_door(const MapId& map, Tile tile, bool open) { doors_[map][{tile.x, tile.y}] = open; }
    std::optional<TownsmanState> read_townsman(const json::value& state);
    void forget_townsmen() { townsmen_.clear(); }

    enum class NodeFact { empty, taken };
    // How long the node with this key can give nothing, at most; nothing when there is none.
    using LongestRest = std::function<std::optional<std::chrono::milliseconds>(const std::string& key)>;
    // The key of the node; nothing when the packet names none.
    std::optional<std::string> read_node(const json::object& packet, NodeFact fact, Tick now, WallTime wall,
                                         const LongestRest& longest_rest);
    // All nodes of a map.
    void read_nodes(const json::object& packet, Tick now, WallTime wall, const LongestRest& longest_rest);
    // Also for what the local player does himself, which the server doesn't tell him.
    void set_node(const std::string& key, NodeFact fact, Tick end, Tick now);

    // Begins with the hour of an earlier run, so that the form needn't begin at midnight.
    void start_with(ClockReading clock) { clock_ = clock; }
    // Begins with the hour and the weather of the world before, and nothing else.
    void start_like(const WorldMirror& before) {
        clock_ = before.clock_;
        weather_ = before.weather_;
    }
    // The next packets come from another run of the server, where other doors are open.
    void start_anew();

private:
    using Deadlines = std::map<std::string, Tick>;

    // Takes another client's word about a node. Says whether there is such a node.
    bool hear_of_node(const std::string& key, NodeFact fact, Tick end, Tick now, const LongestRest& longest_rest);

    std::optional<ClockReading> clock_;
    std::int64_t clock_seq_ = -1;
    bool clock_told_ = false;
    std::optional<WeatherReport> weather_;
    bool encounters_enabled_ = true;
    std::map<MapId, Doors> doors_;
    std::map<std::string, TownsmanState> townsmen_;
    Deadlines empty_, taken_;
};

} // namespace qm
