#pragma once

#include <map>
#include <optional>
#include <span>
#include <vector>

#include "net/picture/place.h"
#include "world/monsters/map_monster.h"

namespace qm {

// The monsters of all maps that the player has been on since his login. Each map has a few homes among its encounter
// tiles; each home has its monster, or stays empty for a while after he was beaten. Those of other maps wait as they
// were left.
//
// Nothing about them travels. Who lives where follows from the map alone, so that friends see the same monsters however
// they came together, and nobody's company fills an empty home.
class MapMonsters {
public:
    MapMonsters(const Assets& assets, const MonsterCatalog& catalog, const Collision& ground);

    // Comes before all other calls.
    void map_shown(const MapId& id, const MapDocument& map);

    // The monsters of the map that is shown.
    std::span<const MapMonster> all() const { return here_->monsters; }
    const Habitat& habitat() const { return here_->habitat; }

    // Fills the empty homes whose time has come, but none beside the player. While somebody `has_just_woken` there,
    // nobody is even near.
    void seed(Tile player, bool has_just_woken, Tick now);
    // Removes the monsters of all maps.
    void remove_all();
    // Nobody comes nearer than beside a player who `is_safe` from a fight, or has his moment of peace.
    void move(Tile player, bool is_safe, Milliseconds passed, Tick now);
    void stand_still();

    // Who has caught the player, if anybody has.
    const MapMonster* catcher(Tile player, Tick now) const;
    // The nearest monster of this name; nullptr when there is none.
    const MapMonster* nearest(std::string_view name, Tile player) const;
    // A fight with this monster begins. `touched_one_is_beaten` and `touched_one_was_fled` do to him what comes of it.
    void touch(const MapMonster& monster, Tick now);
    void touched_one_is_beaten(Tick now);
    void touched_one_was_fled(Tick now);
    // The player has a moment to look around, to drink or to get away.
    void leave_alone(Tick now);
    void forget_touched() { touched_.reset(); }

private:
    struct Home {
        Tile tile;
        const MonsterKind* kind;
        std::uint32_t seed; // of how its monster waits there
        bool has_cover;
        Tick empty_until{};
    };
    struct Range {
        Habitat habitat;
        std::vector<Home> homes;
        std::vector<MapMonster> monsters;
    };
    struct Touched {
        Range* range;
        Tile home;
    };

    void empty_touched_home(Tick until);
    bool can_be_passed(const MapDocument& map, Tile home) const;
    void choose_homes(const MapId& id, const MapDocument& map);

    const MonsterCatalog& catalog_;
    const Habitats habitats_;
    MonsterPaths paths_;
    std::map<MapId, Range> ranges_;
    Range* here_ = nullptr;
    std::optional<Touched> touched_;
    Tick no_touch_until_{};
};

} // namespace qm
