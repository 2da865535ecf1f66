#include "model/item_catalogue.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "base/text.h"

using qm::Item;
using testing::Contains;

namespace {

// Each piece of gear once, with the class that it is made for; empty for everybody's.
struct Gear {
    const Item* item;
    std::string jobclass;
};

std::vector<Gear> all_gear() {
    std::vector<Gear> gear;
    std::set<const Item*> seen; // under their aliases
    for (const qm::CatalogueEntry& entry : qm::item_catalogue()) {
        if (entry.item->type != "equipment" || !seen.insert(entry.item).second) continue;
        std::string jobclass;
        for (const char* name : {"warrior", "mage", "cleric", "thief", "lancer", "archer"}) {
            if (entry.item->has_tag(name)) jobclass = name;
        }
        gear.push_back({entry.item, jobclass});
    }
    return gear;
}

// Mana comes in larger numbers than stats. A piece of a set brings its share of the set's bonus.
double worth(const Item& item) {
    const auto points = [](const qm::Tally& bonus) {
        double sum = 0;
        for (const auto& [stat, amount] : bonus) {
            sum += static_cast<double>(amount) / (stat == "MP" ? 4 : 1);
        }
        return sum;
    };
    return points(item.stat_bonus()) +
           (item.set_size ? points(item.set_bonus) / static_cast<double>(item.set_size) : 0);
}

struct Range {
    std::int64_t low, high;
};
bool within(std::int64_t value, Range range) { return value >= range.low && value <= range.high; }

} // namespace

TEST(ItemCatalogue, FindsItemsUnderTheNamesThatTravel) {
    std::set<std::string> keys, names;
    for (const qm::CatalogueEntry& entry : qm::item_catalogue()) {
        EXPECT_TRUE(keys.insert(entry.key).second) << entry.key << " stands there twice";
        EXPECT_EQ(qm::catalogue_item(entry.key), entry.item);
        names.insert(entry.item->name);
    }
    EXPECT_EQ(keys.size(), 216u);
    EXPECT_EQ(names.size(), 206u);

    EXPECT_EQ(qm::catalogue_item("bow_quiver"), qm::catalogue_item("Bow Quiver"));
    EXPECT_EQ(qm::catalogue_item("Arcanist Robe"), nullptr);
    for (const auto& [name, key] : std::map<std::string, std::string>{{"Arcanist Robe", "Arcanist Robes"},
                                                                      {"pine_log", "Pine Log"},
                                                                      {"PHOENIX DOWN", "Phoenix Down"},
                                                                      {"arcanistrobe", "Arcanist Robes"}}) {
        EXPECT_EQ(qm::find_item(name), qm::catalogue_item(key)) << name;
    }
    EXPECT_EQ(qm::find_item("Potion of Nothing"), nullptr);
    EXPECT_EQ(qm::find_item(""), nullptr);
}

TEST(ItemCatalogue, GearKeepsToItsTier) {
    struct Tier {
        std::string rarity;
        Range price, weapon_power;
    };
    const std::map<std::int64_t, Tier> tiers{
        {1, {"common", {90, 120}, {1, 1}}},    {3, {"common", {120, 180}, {2, 2}}}, {5, {"uncommon", {180, 260}, {}}},
        {6, {"uncommon", {210, 360}, {4, 5}}}, {7, {"uncommon", {270, 280}, {}}},   {8, {"rare", {300, 320}, {}}},
        {9, {"rare", {260, 460}, {6, 7}}},     {10, {"rare", {300, 520}, {}}},      {11, {"epic", {640, 700}, {}}},
        {12, {"epic", {780, 900}, {9, 12}}},
    };
    const std::set<std::string> exceptions{"Party Hat", "Bunny Slippers", "Aegis Bulwark", "Scout Pants"};
    for (const auto& [item, jobclass] : all_gear()) {
        if (exceptions.contains(item->name)) continue;
        const Tier& tier = tiers.at(item->level_req);
        EXPECT_EQ(item->rarity, tier.rarity) << item->name;
        EXPECT_TRUE(within(item->price, tier.price)) << item->name << " costs " << item->price;
        const bool is_worn_on_the_body =
            item->slot != "offhand" && item->slot != "accessory" && item->slot != "lantern";
        const Range power = item->slot == "weapon" ? tier.weapon_power
                            : is_worn_on_the_body  ? Range{0, 4}
                                                   : Range{0, item->name == "Scout Quiver"};
        EXPECT_TRUE(within(item->effect, power)) << item->name << " has power " << item->effect;
    }
}

TEST(ItemCatalogue, GearHelpsItsClass) {
    const std::map<std::string, std::set<std::string>> stats{
        {"warrior", {"DEF", "STR"}}, {"mage", {"INT", "MDEF", "MP"}},   {"cleric", {"MDEF", "INT"}},
        {"thief", {"SPD", "LCK"}},   {"archer", {"STR", "LCK", "SPD"}},
    };
    for (const auto& [item, jobclass] : all_gear()) {
        if (!stats.contains(jobclass) || item->level_req == 1) continue;
        std::int64_t own = 0, foreign = 0;
        for (const auto& [stat, amount] : item->stat_bonus()) {
            EXPECT_GT(amount, 0) << item->name;
            (stats.at(jobclass).contains(stat) ? own : foreign) += amount;
        }
        // Shields, lanterns and shoes may turn away from it; everything else has at most one more stat.
        const bool is_free = item->slot == "offhand" || item->slot == "lantern" || item->slot == "boots";
        EXPECT_TRUE(is_free || own >= foreign) << item->name;
    }
}

TEST(ItemCatalogue, NothingGivesMoreForLessThanALaterPiece) {
    const std::vector<Gear> gear = all_gear();
    for (const auto& [early, jobclass] : gear) {
        for (const auto& [late, other_class] : gear) {
            if (jobclass.empty() || jobclass != other_class || early->slot != late->slot) continue;
            if (early->level_req >= late->level_req) continue;
            EXPECT_LT(early->price, late->price) << early->name << " and " << late->name;
            EXPECT_LE(worth(*early), worth(*late)) << early->name << " and " << late->name;
        }
    }
}

TEST(ItemCatalogue, MaterialsCostWhatTheirRarityAllows) {
    const std::map<std::string, Range> prices{{"common", {8, 32}}, {"uncommon", {20, 60}}, {"rare", {32, 82}}};
    std::map<std::string, int> count;
    for (const qm::CatalogueEntry& entry : qm::item_catalogue()) {
        const Item& item = *entry.item;
        if (item.type != "material" || item.has_tag("tool")) continue;
        ++count[item.rarity];
        EXPECT_TRUE(within(item.price, prices.at(item.rarity))) << item.name << " costs " << item.price;
    }
    EXPECT_EQ(count, (std::map<std::string, int>{{"common", 28}, {"uncommon", 18}, {"rare", 11}}));
}

TEST(ItemCatalogue, SetsHaveFourPiecesWithOneBonus) {
    std::map<std::string, std::vector<const Item*>> sets;
    for (const auto& [item, jobclass] : all_gear()) {
        if (!item->set_id.empty()) sets[item->set_id].push_back(item);
    }
    EXPECT_EQ(sets.size(), 5u);
    for (const auto& [name, pieces] : sets) {
        EXPECT_EQ(pieces.size(), 4u) << name;
        for (const Item* piece : pieces) {
            EXPECT_EQ(piece->set_size, 4) << piece->name;
            EXPECT_EQ(piece->set_bonus, pieces.front()->set_bonus) << piece->name;
            EXPECT_THAT(piece->tags, Contains("set"));
        }
    }
}
