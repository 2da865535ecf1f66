#include "server/realm/loot.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "characters/monster.h"
#include "server/realm/monster_table.h"

namespace qm {
namespace {

constexpr double KEEP_CHANCE = 0.3, KEEP_CHANCE_WITH_BOSS = 0.2;
constexpr double LEAST_WEIGHT = 0.0001;

bool has_boss_tier(const json::object& enemy) {
    const json::value* tier = find(enemy, "tier");
    if (!tier) return false;
    return contains(lower(as_text(*tier).value_or("")), "boss") || as_int(*tier).value_or(0) >= Monster::BOSS_TIER;
}

bool drops_like_a_boss(const json::object& enemy) {
    const json::array* tags = find_array(enemy, "ai_tags");
    return has_boss_tier(enemy) || (tags && std::any_of(tags->begin(), tags->end(), [](const json::value& tag) {
                                        return equal_ignoring_case(as_text(tag).value_or(""), "boss");
                                    }));
}

const json::array* drop_table(const json::object& known, const json::object& enemy) {
    for (const json::array* table :
         {find_array(known, "drops"), find_array(known, "loot"), find_array(enemy, "drops")}) {
        if (table && !table->empty()) return table;
    }
    return nullptr;
}

} // namespace

Loot::Loot(const json::array& enemies, MonsterTable& table, double multiplier, Tick now) {
    bool with_boss = false;
    for (const json::value& entry : enemies) {
        const json::object* enemy = entry.if_object();
        if (!enemy) continue;
        with_boss |= has_boss_tier(*enemy);
        const std::string name = text_or(*enemy, "name", "");
        if (name.empty()) continue;
        const json::object& known = table.load_monster_data(name, now);
        if (const json::array* drops = drop_table(known, *enemy)) {
            sources_.push_back({read_offers(*drops), drops_like_a_boss(*enemy) || drops_like_a_boss(known)});
        }
    }
    keep_chance_ = std::min(1.0, (with_boss ? KEEP_CHANCE_WITH_BOSS : KEEP_CHANCE) * multiplier);
}

std::vector<Loot::Offer> Loot::read_offers(const json::array& drops) {
    std::vector<Offer> offers;
    for (const json::value& drop : drops) {
        Offer offer{drop};
        if (const json::object* row = drop.if_object(); row && row->contains("item")) {
            offer = {row->at("item"), real_or(*row, "chance", 1.0)};
        }
        if (offer.item.is_string()) offer.item = json::object{{"name", offer.item}};
        if (offer.item.is_object() && offer.chance > 0) offers.push_back(std::move(offer));
    }
    return offers;
}

const json::value* Loot::pick_one(const std::vector<Offer>& offers, Random& random) {
    double total = 0;
    for (const Offer& offer : offers) total += std::max(LEAST_WEIGHT, offer.chance);
    double rest = random.unit() * total;
    for (const Offer& offer : offers) {
        rest -= std::max(LEAST_WEIGHT, offer.chance);
        if (rest < 0 || &offer == &offers.back()) return &offer.item;
    }
    return nullptr;
}

json::array Loot::dropped(Random& random) const {
    json::array items;
    for (const Source& source : sources_) {
        if (source.boss) {
            if (const json::value* item = pick_one(source.offers, random)) items.push_back(*item);
            continue;
        }
        for (const Offer& offer : source.offers) {
            if (random.chance(offer.chance)) items.push_back(offer.item);
        }
    }
    return items;
}

json::array Loot::roll(const std::string& member, Random& random) const {
    const json::array items = dropped(random);
    json::array kept;
    for (const json::value& item : items) {
        if (random.chance(keep_chance_)) kept.push_back(item);
    }
    if (kept.empty() && !items.empty()) {
        log_line("[SERVER][LOOT] gate kept none for {}; granting fallback 1/{} item at p={:.3f}", member, items.size(),
                 keep_chance_);
        kept.push_back(items[static_cast<std::size_t>(random.whole(0, std::ssize(items) - 1))]);
    }
    return kept;
}

} // namespace qm
