#include "world/monsters/map_monsters.h"

#include <algorithm>
#include <ranges>

#include "world/teleports.h"

namespace qm {
namespace {

constexpr double REACH = 0.42, NOBODY_RETURNS_WITHIN = 1.5; // tiles
constexpr auto HOME_STAYS_EMPTY = 45s, LOOKS_ELSEWHERE = 10s;
constexpr auto BETWEEN_TOUCHES = 2000ms, AFTER_A_FIGHT = 1200ms;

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

} // namespace

std::uint32_t any_seed(Random& random) { return static_cast<std::uint32_t>(random.whole(0, UINT32_MAX)); }

MapMonsters::MapMonsters(const Assets& assets, const MonsterCatalog& catalog, const Collision& ground)
    : catalog_(catalog), habitats_(assets, catalog), paths_(ground) {}

// ---- Who lives where ------------------------------------------------------------------------------------------------

void MapMonsters::map_shown(const MapId& id, const MapDocument& map, std::uint32_t seed) {
    here_ = &ranges_.try_emplace(id, Range{.random = Random(seed)}).first->second;
    here_->habitat = habitats_.of(id);
    paths_.map_shown(map);
    choose_homes(map);
}

void MapMonsters::begin_anew(const MapId& id, const MapDocument& map, std::uint32_t seed, Tick now) {
    touched_.reset();
    ranges_.clear();
    map_shown(id, map, seed);
    for (Home& home : here_->homes) home.empty_until = now;
    no_touch_until_ = now + BETWEEN_TOUCHES;
}

// The homes stay as far as the map allows it: in winter the map may be another.
void MapMonsters::choose_homes(const MapDocument& map) {
    std::vector<Tile> free = spawn_tiles(map);
    std::vector<Home>& homes = here_->homes;
    if (here_->wanted == 0) here_->wanted = here_->habitat.draw_number_on_map(free.size(), here_->random);

    std::erase_if(homes, [&](const Home& home) { return std::erase(free, home.tile) == 0; });
    std::erase_if(here_->monsters, [&](const MapMonster& monster) {
        const auto is_his = [&](const Home& home) { return home.tile == monster.home(); };
        return !map.contains(monster.tile().x, monster.tile().y) || std::none_of(homes.begin(), homes.end(), is_his);
    });
    while (homes.size() < here_->wanted && !free.empty()) {
        const auto drawn = free.begin() + here_->random.whole(0, std::ssize(free) - 1);
        homes.push_back({.tile = *drawn, .seed = any_seed(here_->random)});
        free.erase(drawn);
    }
    for (Home& home : homes) home.has_cover = has_cover_nearby(map, home.tile);
}

void MapMonsters::seed(Tile player, Tick now) {
    std::vector<MapMonster>& monsters = here_->monsters;
    const Habitat& habitat = here_->habitat;
    if (monsters.size() == here_->homes.size() || habitat.pool.empty()) return;
    for (Home& home : here_->homes) {
        const auto claims = [&](const MapMonster& one) { return one.home() == home.tile || one.tile() == home.tile; };
        // Nobody comes back beside the player, and has him before he can look up.
        const double room = home.empty_until == Tick() ? 0 : NOBODY_RETURNS_WITHIN;
        const bool is_watched = (MapSpot::of(home.tile) - MapSpot::of(player)).is_within(room);
        if (now < home.empty_until || is_watched || !paths_.walkable(home.tile)) continue;
        if (std::any_of(monsters.begin(), monsters.end(), claims)) continue;
        // A source of his own, for on another client of the party another home may be filled first.
        Random random(home.seed++);
        const MonsterKind& kind = draw_rarest_kind(random);
        const bool hides = home.has_cover && random.chance(habitat.ambush_chance);
        monsters.emplace_back(kind, catalog_.sheet(kind), home.tile, habitat.senses, hides, random);
    }
}

// One of those that have the fewest homes here. The kinds share a map evenly, or what a quest asks for may not be
// there.
const MonsterKind& MapMonsters::draw_rarest_kind(Random& random) const {
    const auto homes_of = [&](const MonsterKind* kind) {
        return std::ranges::count(here_->monsters, kind, [](const MapMonster& one) { return &one.kind(); });
    };
    std::vector<const MonsterKind*> rarest = here_->habitat.pool;
    const auto fewest = std::ranges::min(rarest | std::views::transform(homes_of));
    std::erase_if(rarest, [&](const MonsterKind* kind) { return homes_of(kind) > fewest; });
    return *rarest[static_cast<std::size_t>(random.whole(0, std::ssize(rarest) - 1))];
}

void MapMonsters::remove_all() {
    for (auto& [map, range] : ranges_) range.monsters.clear();
}

// ---- The chase ------------------------------------------------------------------------------------------------------

void MapMonsters::move(Tile player, Milliseconds passed, Tick now) {
    const MapMonster::Surroundings around{player, paths_, here_->monsters, passed, now};
    for (MapMonster& monster : here_->monsters) monster.update(around);
}

void MapMonsters::stand_still() {
    for (MapMonster& monster : here_->monsters) monster.stand();
}

const MapMonster* MapMonsters::catcher(Tile player, Tick now) const {
    if (now < no_touch_until_) return nullptr;
    // Whoever is within reach stands on the player's tile.
    const MapMonster* nearest = nullptr;
    const auto way = [player](const MapMonster& monster) { return MapSpot::of(player) - monster.spot(); };
    for (const MapMonster& monster : here_->monsters) {
        if (monster.tile() != player || !monster.is_after_prey() || !way(monster).is_within(REACH)) continue;
        if (!nearest || way(monster).length_squared() < way(*nearest).length_squared()) nearest = &monster;
    }
    return nearest;
}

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
    touched_ = {here_, monster.home()};
    no_touch_until_ = now + BETWEEN_TOUCHES;
}

void MapMonsters::touched_one_is_beaten(Tick now) { empty_touched_home(now + HOME_STAYS_EMPTY); }

// Or whoever has fled where the monster lives would have it again at once.
void MapMonsters::touched_one_was_fled(Tick now) { empty_touched_home(now + LOOKS_ELSEWHERE); }

void MapMonsters::empty_touched_home(Tick until) {
    if (!touched_) return;
    std::erase_if(touched_->range->monsters, [&](const MapMonster& one) { return one.home() == touched_->home; });
    for (Home& home : touched_->range->homes) {
        if (home.tile == touched_->home) home.empty_until = until;
    }
}

// The player's moment is counted from here, for the recap of a victory may have been looked at for long. Whoever ran
// after him has gone home by then, also the one from whom he has fled, and doesn't stand behind him.
void MapMonsters::fight_is_over(Tick now) {
    no_touch_until_ = std::max(no_touch_until_, now + AFTER_A_FIGHT);
    for (MapMonster& monster : here_->monsters) monster.go_home();
}

} // namespace qm
