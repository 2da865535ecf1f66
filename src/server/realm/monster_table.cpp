/*
 * Turns a JSON table of monsters into bounties and finds them by name or key. A lookup first lets
 * the watched file renew itself, which parses new text and rebuilds both the bounty list and the
 * index into it. The index holds positions in the list, so the two must be rebuilt together.
 */
#include "server/realm/monster_table.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/monster.h"

namespace qm {
namespace {

// Sums of them are safe.
constexpr std::int64_t LARGEST_REWARD = 1'000'000'000;

// The tier may be a word or a number: one that contains "boss" in any letter case counts, and so
// does a number from BOSS_TIER up.
bool has_boss_tier(const json::object& monster) {
    const json::value* tier = find(monster, "tier");
    if (!tier) return false;
    return contains(lower(as_text(*tier).value_or("")), "boss") || as_int(*tier).value_or(0) >= Monster::BOSS_TIER;
}

bool is_tagged_boss(const json::object& monster) {
    const json::array* tags = find_array(monster, "ai_tags");
    return tags && std::any_of(tags->begin(), tags->end(), [](const json::value& tag) {
               return equal_ignoring_case(as_text(tag).value_or(""), "boss");
           });
}

// An item may stand alone or with its chance, and may only be named.
std::vector<Bounty::Drop> read_drops(const json::object& monster) {
    const json::array* table = find_array(monster, "drops");
    if (!table || table->empty()) table = find_array(monster, "loot");
    std::vector<Bounty::Drop> drops;
    for (const json::value& entry : table ? *table : json::array()) {
        const json::object* row = entry.if_object();
        // Only a row with "item" is unwrapped. Any other object is itself the item and gets chance
        // 1, and a bare string becomes an object with that name.
        const bool has_chance = row && row->contains("item");
        json::value item = has_chance ? row->at("item") : entry;
        const double chance = has_chance ? real_or(*row, "chance", 1.0) : 1.0;
        if (item.is_string()) item = json::object{{"name", item}};
        if (item.is_object() && chance > 0) drops.push_back({std::move(item.get_object()), chance});
    }
    return drops;
}

Bounty read_bounty(std::string_view key, const json::object& monster) {
    const std::string name(trim(text_or(monster, "name", "")));
    const auto reward = [&](std::string_view kind) {
        return bound<std::int64_t>(int_or(monster, kind, 0), 0, LARGEST_REWARD);
    };
    const bool boss = has_boss_tier(monster);
    // The tag "boss" makes a monster leave one item but doesn't set boss, so by itself it doesn't
    // lower the keep chance in Loot.
    return {.name = name.empty() ? std::string(key) : name,
            .exp = reward("exp"),
            .gold = reward("gold"),
            .drops = read_drops(monster),
            .boss = boss,
            .leaves_one_item = boss || is_tagged_boss(monster)};
}

} // namespace

const Bounty* MonsterTable::find(std::string_view name, Tick now) {
    // A file that can't be read changes nothing.
    file_.renew(now, "[SERVER][LOOT][ERR]", [this](const std::string& text) {
        const json::value table = parse_json(text);
        // Parsing and this check come before read() clears anything, so bad text leaves the
        // earlier bounties in place.
        if (!table.is_object()) throw JsonError("not a JSON object");
        read(table.get_object());
    });
    const auto place = places_.find(lower(trim(name)));
    return place == places_.end() ? nullptr : &bounties_[place->second];
}

void MonsterTable::read(const json::object& table) {
    // Pointers that find() gave out end here, hence nobody may hold one across another lookup.
    bounties_.clear();
    places_.clear();
    std::vector<std::string> keys;
    for (const auto& [text, monster] : table) {
        const std::string_view key = trim(text);
        if (!monster.is_object() || key.empty()) continue;
        const std::size_t place = bounties_.size();
        bounties_.push_back(read_bounty(key, monster.get_object()));
        // Pushed only together with a bounty, so a key and its bounty share one position.
        keys.push_back(lower(key));
        // Several kinds may bear one name. Nobody who beats the best of them shall get less.
        const auto [named, is_new] = places_.try_emplace(lower(bounties_.back().name), place);
        // Of two called "Wolf" with 10 and 25 exp, the name leads to the second; at equal exp the
        // first stays.
        if (!is_new && bounties_[named->second].exp < bounties_.back().exp) named->second = place;
    }
    // Keys go in after all the names and never replace an entry, so a monster's name wins over
    // another monster's key.
    for (std::size_t place = 0; place < keys.size(); ++place) places_.try_emplace(std::move(keys[place]), place);
}

} // namespace qm
