#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "base/assets.h"
#include "base/random.h"
#include "model/map_id.h"
#include "world/monsters/catalog.h"

namespace qm {

// How near the player may come, in tiles.
struct Senses {
    double chase = 7.0;    // who is awake follows him within this
    double trigger = 2.75; // wakes who waits
    double reveal = 2.2;   // wakes who hides
};

// Who lives on a map, and how.
struct Habitat {
    std::vector<const MonsterKind*> pool;
    std::int64_t fewest = 0, most = 0; // in each fight, and on the map; 0: the usual numbers
    std::int64_t roaming = 0;          // on the map, if it isn't the same number
    Senses senses;
    double ambush_chance = 0.35;

    // The pool must not be empty.
    const MonsterKind& draw_kind(Random& random) const;
    std::size_t draw_number_on_map(std::size_t spawn_tiles, Random& random) const;
    // Against a player who comes with so many friends.
    std::size_t draw_number_in_fight(std::size_t friends, Random& random) const;
};

// map_monsters.json. The monsters of a map that it doesn't name are guessed from the map's name.
class Habitats {
public:
    Habitats(const Assets& assets, const MonsterCatalog& catalog);

    Habitat of(const MapId& map) const;

private:
    const MonsterCatalog& catalog_;
    std::map<MapId, Habitat> named_;
};

} // namespace qm
