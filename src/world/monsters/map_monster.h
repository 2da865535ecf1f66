#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "base/clock.h"
#include "world/monsters/habitats.h"
#include "world/monsters/paths.h"

namespace qm {

// A place on the map in tiles, or a way across it. A whole number is the middle of a tile.
struct MapSpot {
    double x = 0, y = 0;

    static MapSpot of(Tile tile) { return {static_cast<double>(tile.x), static_cast<double>(tile.y)}; }
    MapSpot operator+(MapSpot other) const { return {x + other.x, y + other.y}; }
    MapSpot operator-(MapSpot other) const { return {x - other.x, y - other.y}; }
    double length_squared() const { return x * x + y * y; }
    bool is_within(double tiles) const { return length_squared() <= tiles * tiles; }
};

// A monster that can be seen before it attacks. It waits at home, or hides there; wakes when the player comes near;
// runs after him, and walks home when it has lost him. In a party, "the player" is its leader.
class MapMonster {
public:
    static constexpr std::chrono::milliseconds STARTLE{420};

    MapMonster(const MonsterKind& kind, const MonsterSheet& sheet, Tile home, Senses senses, bool hidden,
               Random& random);

    // What it finds around it in one frame.
    struct Surroundings {
        Tile player;
        bool player_is_safe; // nobody comes nearer than beside him
        MonsterPaths& paths;
        std::span<const MapMonster> pack; // all on the map, itself too
        Milliseconds passed;
        Tick now;
    };
    void update(const Surroundings& around);

    bool is_after_prey() const { return awake_; }
    void stand();
    // It has lost the player, and got home while nobody looked.
    void go_home();

    const MonsterKind& kind() const { return *kind_; }
    Tile home() const { return home_; }
    MapSpot spot() const { return spot_; }
    Tile tile() const { return tile_; }
    bool hidden() const { return hidden_; }

    // How the monster looks.
    const MonsterSheet& sheet() const { return *sheet_; }
    Direction shown_facing() const;
    int step() const;
    double hop() const; // from 0 on the ground to 1
    Tick startles_until() const { return startles_until_; }

private:
    std::optional<Tile> choose_goal(const Surroundings& around);
    Tile next_on_the_way(Tile goal, MonsterPaths& paths);
    bool can_enter(Tile tile, const Surroundings& around) const;
    bool go_to(MapSpot spot, const Surroundings& around);
    bool walk(MapSpot way, const Surroundings& around);
    void get_free(Tile goal, double stride, const Surroundings& around);
    void turn(Tile step, MapSpot wanted);

    const MonsterKind* kind_;
    const MonsterSheet* sheet_;
    Senses senses_;
    double speed_; // tiles in a millisecond
    Tile home_, tile_;
    MapSpot spot_;
    bool hidden_, awake_ = false;
    Tick startles_until_{};

    // A way, which is good for as long as its start, its goal and the ground stay the same.
    struct Plan {
        Tile from, goal;
        std::uint64_t ground = 0;
        bool whole = false;
        std::vector<Tile> way; // the next tile last
    };
    Plan plan_;

    bool moving_ = false;
    MapSpot moved_; // in the last frame
    Direction facing_, last_side_, side_seen_;
    Milliseconds walked_;
};

} // namespace qm
