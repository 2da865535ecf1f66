/*
 * Works out what a map node yields and demands, from constant tables of professions, crops, item
 * endings and icon words. yield_of takes the Practice that practice_of finds for a skill, lets the
 * node's own values win and fills the gaps from that Practice. season_refusal and icon_row_of hold
 * the node against their tables, where the first matching row decides. No call changes any state.
 */
#include "rules/gathering.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "model/item_catalogue.h"
#include "rules/recipes.h"

namespace qm {
namespace {

// clang-format off
constexpr Practice PRACTICES[] = {
    {"Mining",      {"Copper Ore", 18, 8}, {"pickaxe", {"pickaxe"}},  {}, "pickaxe"},
    {"Woodcutting", {"Oak Log",    16, 9}, {"axe", {"axe"}},          {}, "axe"},
    {"Fishing",     {"Raw Fish",   14, 7}, {"fishing rod", {"rod"}},  {}, "rod"},
    {"Foraging",    {"Wild Herb",  12, 6}, {},                        {}, ""},
    {"Cooking",  {}, {"cooking pot", {"cookpot", "cooking pot"}}, {},                                                     ""},
    {"Smithing", {}, {"smithing hammer", {"hammer", "smithing"}}, {"blacksmith", {"smith", "blacksmith", "forge_master"}}, ""},
    {"Crafting", {}, {"crafting kit", {"kit", "needle"}},         {"artisan", {"artisan", "crafter", "craft_master"}},     ""},
};

// The first row whose word is in the name counts, here and below. What has no row grows from spring to fall.
struct Crop {
    std::string_view word, season, label;
};
// The words are looked for in a lowercased name, so they must be lower case, and the seasons must
// be spelled as season_key returns them.
constexpr Crop CROPS[] = {
    {"herb",  "spring", "Wild herbs"},
    {"straw", "summer", "Strawberries"},
    {"blue",  "fall",   "Blueberries"},
};

// By how the name ends.
constexpr std::pair<std::string_view, std::string_view> GATHERED[] = {
    {" Ore", "Mining"}, {"Coal", "Mining"}, {" Log", "Woodcutting"}, {"Raw Fish", "Fishing"}, {"Wild Herb", "Foraging"},
    {"berries", "Foraging"},
};

// Where a name holds two of these words, the upper row wins: "Silver Fish" gets 1, not 7.
constexpr std::pair<std::string_view, std::int64_t> ICON_ROWS[] = {
    {"copper", 0}, {"iron", 1}, {"silver", 1}, {"gold", 2}, {"straw", 0}, {"sapp", 3}, {"blue", 3}, {"ruby", 4},
    {"red", 4}, {"emerald", 5}, {"herb", 5}, {"green", 5}, {"log", 6}, {"wood", 6}, {"fish", 7},
};
// clang-format on

std::string season_key(std::string_view season) {
    const std::string key = lower(season);
    if (key == "autumn") return "fall";
    return key == "spring" || key == "summer" || key == "fall" ? key : "winter";
}

// The name by which seasons and levels go.
const std::string& resource_of(const NodeCell& node) { return node.item.empty() ? node.id : node.item; }

} // namespace

// A word counts as a part of the name or as a whole tag, so "Bamboo Rod" is a tool for Fishing.
// Unused slots of the words are empty and must be skipped, since an empty word is part of any
// name. Foraging has no words, so nothing is its tool.
bool Practice::is_tool(const Item& item) const {
    const std::string item_name = lower(item.name);
    return std::any_of(tool.words.begin(), tool.words.end(), [&](std::string_view word) {
        const auto is_word = [word](const std::string& tag) { return equal_ignoring_case(tag, word); };
        return !word.empty() && (contains(item_name, word) || std::any_of(item.tags.begin(), item.tags.end(), is_word));
    });
}

// Roles match as a whole, unlike tool names: "Blacksmith" is a master of Smithing, "blacksmith's
// son" isn't. An empty role would otherwise equal an unused slot of the words.
bool Practice::is_master(std::string_view role) const {
    return !role.empty() && std::find(master.words.begin(), master.words.end(), lower(role)) != master.words.end();
}

const Practice* practice_of(std::string_view skill) {
    for (const Practice& practice : PRACTICES) {
        if (equal_ignoring_case(practice.name, skill)) return &practice;
    }
    return nullptr;
}

std::string_view gathered_by(std::string_view item) {
    for (const auto& [ending, profession] : GATHERED) {
        if (item.ends_with(ending)) return profession;
    }
    return {};
}

std::string season_refusal(const NodeCell& node, std::string_view season) {
    const std::string now = season_key(season);
    // Skills are compared as they stand here, so a node's skill has to be in lower case for the
    // season to matter.
    if (node.skill == "fishing" && now == "winter") return "Fishing is unavailable during winter.";
    if (node.skill != "foraging") return {};
    if (now == "winter") return "No berries or herbs can be foraged during winter.";
    const std::string resource = lower(resource_of(node));
    for (const Crop& crop : CROPS) {
        if (!contains(resource, crop.word)) continue;
        return crop.season == now ? "" : fmt::format("{} are out of season in {}.", crop.label, capitalize(now));
    }
    return {};
}

// A third, rounded down but at least 1: 18 gives 6, 2 gives 1, and 0 stays 0.
std::int64_t Yield::xp_of_failure() const { return xp > 0 ? std::max<std::int64_t>(1, xp / 3) : 0; }

// A node without an item yields the profession's usual one, but unless it sets its own levels, its
// least level is looked up by the node's id. An xp below 0 counts as 0.
Yield yield_of(const NodeCell& node, const Practice& practice) {
    return {.skill = std::string(practice.name),
            .item = node.item.empty() ? std::string(practice.usual.item) : node.item,
            .rarity = node.rarity,
            .xp = std::max<std::int64_t>(0, node.xp.value_or(practice.usual.xp)),
            .difficulty = node.difficulty.value_or(practice.usual.difficulty),
            .least_level =
                node.levels ? node.levels->lowest : level_range_of_item(resource_of(node)).value_or(LevelRange()).low};
}

// The rarity matters only for a name that the catalogue doesn't know; a known item keeps its own.
Item profession_reward_item(std::string_view name, std::string_view rarity) {
    if (const Item* known = catalogue_item(name)) return *known;
    Item item;
    item.name = name;
    item.type = "material";
    if (!rarity.empty()) item.rarity = rarity;
    return item;
}

std::int64_t icon_row_of(const NodeCell& node) {
    if (node.icon) return *node.icon;
    const std::string name = lower(node.item);
    for (const auto& [word, row] : ICON_ROWS) {
        if (contains(name, word)) return row;
    }
    return 0;
}

} // namespace qm
