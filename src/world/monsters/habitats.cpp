/*
 * Decides which kinds of monsters live on a map, how many there are and from how far they notice
 * the player. Habitats reads map_monsters.json when it is built; of() then hands out a copy of a
 * map's entry and fills an empty pool from the map's name or, failing that, from the whole
 * catalog. The pools point into the catalog, which must outlive them.
 */
#include "world/monsters/habitats.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

using Pool = std::vector<const MonsterKind*>;

constexpr std::int64_t TILES_FOR_EACH = 48, USUAL_FEWEST = 2, USUAL_MOST = 6;
constexpr std::int64_t MOST_IN_A_FIGHT = 4;

// Goes through the catalog rather than the tiers, so a tier listed twice adds nobody twice.
Pool of_tiers(const MonsterCatalog& catalog, const json::array& tiers) {
    Pool pool;
    for (const MonsterKind& kind : catalog.all()) {
        const auto is_his = [&](const json::value& tier) { return as_int(tier) == kind.tier; };
        if (std::any_of(tiers.begin(), tiers.end(), is_his)) pool.push_back(&kind);
    }
    return pool;
}

Pool of_names(const MonsterCatalog& catalog, const json::array& names) {
    Pool pool;
    for (const json::value& entry : names) {
        const MonsterKind* kind =
            catalog.find(entry.is_object() ? text_or(entry.get_object(), "name", "") : as_text(entry).value_or(""));
        // A kind that stood in the pool twice would be drawn twice as often.
        if (kind && std::find(pool.begin(), pool.end(), kind) == pool.end()) pool.push_back(kind);
    }
    return pool;
}

// A single number sets both ends; a pair may come in either order, so [5, 2] gives 2 to 5.
// Whatever else stands there leaves the habitat as it was.
void read_count(const json::value* count, Habitat& habitat) {
    if (count && count->is_int64()) habitat.fewest = habitat.most = as_int(*count).value_or(0);
    if (!count || !count->is_array() || count->get_array().size() != 2) return;
    const auto a = as_int(count->get_array()[0]), b = as_int(count->get_array()[1]);
    if (!a || !b) return;
    habitat.fewest = std::min(*a, *b);
    habitat.most = std::max(*a, *b);
}

Habitat read_habitat(const MonsterCatalog& catalog, const json::value& entry) {
    Habitat habitat;
    if (entry.is_array()) habitat.pool = of_tiers(catalog, entry.get_array());
    const json::object* fields = entry.if_object();
    if (!fields) return habitat;

    if (const json::array* names = find_array(*fields, "monsters")) habitat.pool = of_names(catalog, *names);
    const json::array* tiers = find_array(*fields, "tiers");
    // Tiers count only when the names gave nobody.
    if (habitat.pool.empty() && tiers) habitat.pool = of_tiers(catalog, *tiers);
    read_count(find(*fields, "count"), habitat);
    habitat.roaming = int_or(*fields, "roaming", 0);

    // Zero counts as missing, so an ambush_chance of 0 leaves the usual 0.35.
    const auto number = [&](std::string_view key, double usual) {
        const double value = real_or(*fields, key, 0);
        return value != 0 ? value : usual;
    };
    Senses& senses = habitat.senses;
    senses.chase = std::max(1.0, number("chase_range", senses.chase));
    // Takes chase after its own limit: a chase_range of 2 alone pulls the trigger from 2.75 down
    // to 2. Whoever woke farther off than he chases would calm down again at once.
    senses.trigger = std::max(0.6, std::min(senses.chase, number("trigger_range", senses.trigger)));
    senses.reveal = std::max(0.5, number("ambush_reveal_range", senses.reveal));
    habitat.ambush_chance = number("ambush_chance", habitat.ambush_chance);
    return habitat;
}

// The first list wins: a map called "forest_cave" gets 2, not 1.
int guessed_tier(const MapId& map) {
    if (contains_any(map.text(), {"crypt", "ruin", "dungeon", "cave", "volcano", "dragon"})) return 2;
    return contains_any(map.text(), {"forest", "swamp", "marsh", "hills", "mount"}) ? 1 : 0;
}

} // namespace

const MonsterKind& Habitat::draw_kind(Random& random) const {
    return *pool[static_cast<std::size_t>(random.whole(0, std::ssize(pool) - 1))];
}

std::size_t Habitat::draw_number_on_map(std::size_t spawn_tiles, Random& random) const {
    const auto tiles = static_cast<std::int64_t>(spawn_tiles);
    std::int64_t number = roaming > 0 ? roaming : random.whole(fewest, most);
    // Without a number from the table, 200 tiles give 200 / 48 = 4, and 30 tiles give 2. The limit
    // below then keeps a map with a single tile at 1.
    if (number <= 0) number = std::clamp(tiles / TILES_FOR_EACH, USUAL_FEWEST, USUAL_MOST);
    return static_cast<std::size_t>(std::min(number, tiles));
}

// For each friend one more comes: so everybody has somebody to strike, and shares among friends are worth a fight.
std::size_t Habitat::draw_number_in_fight(std::size_t friends, Random& random) const {
    // Without a count both ends are 0, and one monster comes. With 3 drawn and two friends, the
    // sum of 5 is cut to 4.
    const std::int64_t number = std::max<std::int64_t>(1, random.whole(fewest, most));
    return static_cast<std::size_t>(std::min(number + static_cast<std::int64_t>(friends), MOST_IN_A_FIGHT));
}

Habitats::Habitats(const Assets& assets, const MonsterCatalog& catalog) : catalog_(catalog) {
    json::value table;
    guarded("[ENCOUNTER][VISIBLE][WARN] map_monsters load failed:",
            [&] { table = assets.read_json("map_monsters.json"); });
    // named_ then stays empty, and of() guesses for every map.
    if (!table.is_object()) return;
    for (const auto& [map, entry] : table.get_object()) named_[MapId(map)] = read_habitat(catalog, entry);
}

Habitat Habitats::of(const MapId& map) const {
    const auto named = named_.find(map);
    Habitat habitat = named == named_.end() ? Habitat() : named->second;
    // A named map with an empty pool comes here too, and keeps its own counts and senses.
    if (habitat.pool.empty()) habitat.pool = of_tiers(catalog_, json::array(1, json::value(guessed_tier(map))));
    if (habitat.pool.empty()) {
        for (const MonsterKind& kind : catalog_.all()) habitat.pool.push_back(&kind);
    }
    return habitat;
}

} // namespace qm
