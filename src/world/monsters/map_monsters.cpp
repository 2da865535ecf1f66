/*
 * Keeps the homes and monsters of the maps the player has seen, and runs the chase on the one that
 * is shown. map_shown chooses that map's range and must come first, since the chase works through
 * here_; seed then fills empty homes, move drives the monsters, and catcher names the one who has
 * reached the player. After touch, the outcome of the fight empties the home that was touched for
 * a while. A shared deadline, no_touch_until_, keeps monsters off the player after a touch and
 * after leave_alone.
 */
#include "world/monsters/map_monsters.h"

#include <algorithm>

#include "base/digest.h"
#include "world/teleports.h"

namespace qm {
namespace {

constexpr double REACH = 0.42, NOBODY_APPEARS_WITHIN = 1.5, ROOM = 4; // tiles
constexpr auto HOME_STAYS_EMPTY = 45s, LOOKS_ELSEWHERE = 10s;
constexpr auto BETWEEN_TOUCHES = 2000ms, PEACE = 3200ms;

// The order, row by row, matters: choose_homes draws from this list by position, so another order
// would move the homes.
std::vector<Tile> spawn_tiles(const MapDocument& map) {
    std::vector<Tile> tiles;
    for (int y = 0; y < map.height(); ++y) {
        for (int x = 0; x < map.width(); ++x) {
            if (map.encounter(x, y) && !map.collision(x, y) && !is_pad(map, {x, y})) tiles.push_back({x, y});
        }
    }
    return tiles;
}

bool is_cover(const MapDocument& map, int x, int y) {
    // Relies on the order of PictureLayer: object1 and what comes after it can hide a monster, the
    // layers before it can't.
    for (auto layer = static_cast<std::size_t>(PictureLayer::object1); layer < PICTURE_LAYERS; ++layer) {
        if (map.tile(static_cast<PictureLayer>(layer), x, y)) return true;
    }
    return map.collision(x, y);
}

bool has_cover_nearby(const MapDocument& map, Tile tile) {
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
            const bool beside = dx != 0 || dy != 0;
            if (beside && is_cover(map, static_cast<int>(tile.x) + dx, static_cast<int>(tile.y) + dy)) return true;
        }
    }
    return false;
}

// The values must not be empty. The drawn one is copied before erase makes the iterator invalid.
template <class Value>
Value take_one_of(std::vector<Value>& values, Random& random) {
    const auto drawn = values.begin() + random.whole(0, std::ssize(values) - 1);
    const Value value = *drawn;
    values.erase(drawn);
    return value;
}

} // namespace

MapMonsters::MapMonsters(const Assets& assets, const MonsterCatalog& catalog, const Collision& ground)
    : catalog_(catalog), habitats_(assets, catalog), paths_(ground) {}

// ---- Who lives where ------------------------------------------------------------------------------------------------

void MapMonsters::map_shown(const MapId& id, const MapDocument& map) {
    // here_ and touched_ point into ranges_, so its entries must stay where they are when another
    // map is added.
    here_ = &ranges_[id];
    here_->habitat = habitats_.of(id);
    paths_.map_shown(map);
    choose_homes(id, map);
}

// Whether everybody gets past whoever lives there: the open tiles beside his hang together without it. And nobody lives
// where one comes out of a pad.
bool MapMonsters::can_be_passed(const MapDocument& map, Tile home) const {
    // A ring around the home, clockwise from above, with straight sides at even places and corners
    // at odd ones. The first is repeated at the end so that the left side has a next one to be
    // compared with.
    constexpr Tile AROUND[] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}};
    const auto is_open = [&](Tile step) {
        const Tile tile{home.x + step.x, home.y + step.y};
        // Homes already chosen count as closed, or several monsters could block a way together.
        return map.contains(tile.x, tile.y) && !map.collision(tile.x, tile.y) && !is_pad(map, tile) &&
               std::ranges::find(here_->homes, tile, &Home::tile) == here_->homes.end();
    };
    int ways = 0;
    for (std::size_t beside = 0; beside < 8; beside += 2) {
        if (is_pad(map, {home.x + AROUND[beside].x, home.y + AROUND[beside].y})) return false;
        if (!is_open(AROUND[beside])) continue;
        // Counts where a run of joined tiles ends. In a corridor open above and below there are
        // two such ends, and the home is refused; a dead end has one, and open ground none.
        const bool is_joined_to_next = is_open(AROUND[beside + 1]) && is_open(AROUND[beside + 2]);
        if (!is_joined_to_next) ++ways;
    }
    return ways <= 1;
}

// In winter the map may be another, with other homes.
void MapMonsters::choose_homes(const MapId& id, const MapDocument& map) {
    // Seeded by the map's name, so the same map with the same habitat gets the same homes on every
    // visit. One more draw, or another order of draws, would change them.
    Random random(crc32(id.text()));
    std::vector<Tile> free = spawn_tiles(map);
    const Habitat& habitat = here_->habitat;
    const std::size_t wanted = habitat.pool.empty() ? 0 : habitat.draw_number_on_map(free.size(), random);
    // Emptied first, so that can_be_passed sees only the homes of this choice. The old ones are
    // still needed for the time until which they stay empty.
    const std::vector<Home> before = std::exchange(here_->homes, {});
    std::vector<const MonsterKind*> kinds;
    while (here_->homes.size() < wanted && !free.empty()) {
        const Tile tile = take_one_of(free, random);
        if (!can_be_passed(map, tile)) continue;
        // All of them in turn, or what a quest asks for may not be there.
        if (kinds.empty()) kinds = habitat.pool;
        // Taken out of the copy, which is refilled when it runs out: with 3 kinds and 5 homes,
        // each kind lives there once before two of them come again.
        const MonsterKind* kind = take_one_of(kinds, random);
        const auto seed = static_cast<std::uint32_t>(random.whole(0, UINT32_MAX));
        const auto known = std::ranges::find(before, tile, &Home::tile);
        here_->homes.push_back(
            {tile, kind, seed, has_cover_nearby(map, tile), known == before.end() ? Tick() : known->empty_until});
    }
    // Whoever was left from an earlier visit goes if his home is no longer one or he would stand
    // outside the map.
    std::erase_if(here_->monsters, [&](const MapMonster& monster) {
        return !map.contains(monster.tile().x, monster.tile().y) ||
               std::ranges::find(here_->homes, monster.home(), &Home::tile) == here_->homes.end();
    });
}

void MapMonsters::seed(Tile player, bool has_just_woken, Tick now) {
    std::vector<MapMonster>& monsters = here_->monsters;
    const auto is_near = [&](MapSpot spot) {
        return (spot - MapSpot::of(player)).is_within(has_just_woken ? ROOM : NOBODY_APPEARS_WITHIN);
    };
    // Where the player has just woken, even monsters who were already there must leave the 4 tiles
    // around him.
    if (has_just_woken) std::erase_if(monsters, [&](const MapMonster& one) { return is_near(one.spot()); });
    // No two monsters share a home, so equal numbers mean that none is vacant.
    if (monsters.size() == here_->homes.size()) return;
    for (const Home& home : here_->homes) {
        // Another monster who happens to stand on the tile keeps the home empty too, since two
        // can't share a tile.
        const auto claims = [&](const MapMonster& one) { return one.home() == home.tile || one.tile() == home.tile; };
        // Or he would have the player before that one can look up.
        if (now < home.empty_until || is_near(MapSpot::of(home.tile)) || !paths_.walkable(home.tile)) continue;
        if (std::any_of(monsters.begin(), monsters.end(), claims)) continue;
        // The home's own seed brings back a monster who hides, or doesn't, and faces just as the
        // last one did.
        Random random(home.seed);
        const bool hides = home.has_cover && random.chance(here_->habitat.ambush_chance);
        monsters.emplace_back(*home.kind, catalog_.sheet(*home.kind), home.tile, here_->habitat.senses, hides, random);
    }
}

// The homes stay, with their times of emptiness, so seed can fill them again.
void MapMonsters::remove_all() {
    for (auto& [map, range] : ranges_) range.monsters.clear();
}

// ---- The chase ------------------------------------------------------------------------------------------------------

void MapMonsters::move(Tile player, bool is_safe, Milliseconds passed, Tick now) {
    // While touches are barred the player counts as safe, so nobody steps onto his tile. The span
    // looks into the vector itself; an update must not add or remove monsters.
    const MapMonster::Surroundings around{player, is_safe || now < no_touch_until_, paths_, here_->monsters, passed,
                                          now};
    // One after another, so each sees where those before him have just gone, and two don't enter
    // the same tile in one frame.
    for (MapMonster& monster : here_->monsters) monster.update(around);
}

// Only the movement stops; whoever was awake stays awake and runs on with the next move.
void MapMonsters::stand_still() {
    for (MapMonster& monster : here_->monsters) monster.stand();
}

const MapMonster* MapMonsters::catcher(Tile player, Tick now) const {
    if (now < no_touch_until_) return nullptr;
    // Whoever is within reach stands on the player's tile.
    const MapMonster* nearest = nullptr;
    const auto way = [player](const MapMonster& monster) { return MapSpot::of(player) - monster.spot(); };
    for (const MapMonster& monster : here_->monsters) {
        // From the middle of the player's tile, a spot off by (0.3, 0.2) is about 0.36 away and
        // catches him; (0.3, 0.3) is about 0.424 away and doesn't.
        if (monster.tile() != player || !monster.is_after_prey() || !way(monster).is_within(REACH)) continue;
        if (!nearest || way(monster).length_squared() < way(*nearest).length_squared()) nearest = &monster;
    }
    return nearest;
}

// Sleeping and hidden monsters count too, and the distance is straight, whatever is in the way.
// The pointer is good only until the range's monsters change.
const MapMonster* MapMonsters::nearest(std::string_view name, Tile player) const {
    const MapMonster* nearest = nullptr;
    const auto way = [player](const MapMonster& monster) {
        return (MapSpot::of(player) - monster.spot()).length_squared();
    };
    for (const MapMonster& monster : here_->monsters) {
        if (monster.kind().name == name && (!nearest || way(monster) < way(*nearest))) nearest = &monster;
    }
    return nearest;
}

void MapMonsters::touch(const MapMonster& monster, Tick now) {
    // Remembers the range and the home rather than the monster, so the outcome finds its place
    // even if another map is shown by then.
    touched_ = {here_, monster.home()};
    no_touch_until_ = now + BETWEEN_TOUCHES;
}

void MapMonsters::touched_one_is_beaten(Tick now) { empty_touched_home(now + HOME_STAYS_EMPTY); }

// Or whoever has fled where the monster lives would have it again at once.
void MapMonsters::touched_one_was_fled(Tick now) { empty_touched_home(now + LOOKS_ELSEWHERE); }

// Does nothing before the first touch. The monster goes at once, and the time on the home keeps
// seed from putting a new one there.
void MapMonsters::empty_touched_home(Tick until) {
    if (!touched_) return;
    std::erase_if(touched_->range->monsters, [&](const MapMonster& one) { return one.home() == touched_->home; });
    for (Home& home : touched_->range->homes) {
        if (home.tile == touched_->home) home.empty_until = until;
    }
}

// Whoever ran after him has gone home by then, and doesn't stand behind him.
void MapMonsters::leave_alone(Tick now) {
    // Until then catcher names nobody, even if a monster wakes at once.
    no_touch_until_ = now + PEACE;
    for (MapMonster& monster : here_->monsters) monster.go_home();
}

} // namespace qm
