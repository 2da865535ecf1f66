#include "rules/recipes.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <set>

#include "base/numbers.h"
#include "base/text.h"
#include "base/words.h"
#include "model/item_catalogue.h"
#include "model/tally.h"

namespace qm {
namespace {

struct Row {
    std::string_view item, ingredients;
    std::int64_t xp;
    int difficulty;
    std::string_view rarity;
    std::string_view byproduct = {};
    std::int64_t min_level = 0;
};

constexpr std::string_view common = "common", uncommon = "uncommon", rare = "rare";

// clang-format off
constexpr Row SMITHING[] = {
    {"Copper Ingot",     "Copper Ore 3, Charcoal 1",                             18,  8, common},
    {"Bronze Ingot",     "Copper Ore 2, Tin Ore 1, Charcoal 1",                  22, 10, common},
    {"Iron Ingot",       "Iron Ore 3, Coal 1",                                   25, 12, uncommon},
    {"Steel Ingot",      "Iron Ingot 2, Coal 2",                                 34, 15, uncommon},
    {"Silver Ingot",     "Silver Ore 3, Coal 1",                                 36, 16, rare},
    {"Gold Ingot",       "Gold Ore 3, Charcoal 1",                               44, 18, rare},
    {"Copper Plate",     "Copper Ingot 2, Charcoal 1",                           20,  9, common},
    {"Copper Rivet",     "Copper Ingot 1, Charcoal 1",                           14,  8, common},
    {"Iron Plate",       "Iron Ingot 2, Coal 1",                                 32, 14, uncommon},
    {"Iron Rivet",       "Iron Ingot 1, Coal 1",                                 22, 12, uncommon},
    {"Silver Plate",     "Silver Ingot 2",                                       40, 17, rare},
    {"Silver Rivet",     "Silver Ingot 1",                                       30, 15, rare},
    {"Gold Plate",       "Gold Ingot 2",                                         48, 19, rare},
    {"Gold Rivet",       "Gold Ingot 1",                                         36, 17, rare},
    {"Iron Longsword",   "Iron Ingot 2, Iron Plate 1, Hardwood Plank 1",         45, 16, uncommon},
    {"Steel Broadsword", "Steel Ingot 3, Iron Plate 1, Silver Rivet 1",          64, 20, rare},
    {"Iron Helm",        "Iron Plate 2, Iron Rivet 2, Leather Strap 1",          38, 15, common},
    {"Steel Helm",       "Steel Ingot 2, Leather Strap 1",                       42, 17, uncommon},
    {"Iron Gauntlets",   "Iron Plate 1, Leather Strap 1",                        30, 13, common},
    {"Steel Gauntlets",  "Steel Ingot 2, Leather Strap 1",                       48, 18, uncommon},
    {"Chainmail Vest",   "Iron Plate 2, Iron Rivet 2, Thick Hide 1",             40, 16, uncommon},
    {"Steel Cuirass",    "Steel Ingot 3, Iron Plate 1, Leather Strap 2",         68, 21, rare},
    {"Plain Buckler",    "Hardwood Plank 1, Iron Rivet 2, Leather Strap 1",      34, 14, common},
};

constexpr Row CRAFTING[] = {
    {"Charcoal",         "Oak Log 2",                                            14,  8, common, "Resin"},
    {"Charcoal",         "Pine Log 3",                                           14,  6, common, "Resin"},
    {"Charcoal",         "Hardwood Plank 1",                                     14,  8, common, "Resin"},
    {"Hardwood Plank",   "Oak Log 3",                                            18,  9, uncommon},
    {"Leather Strap",    "Leather 2, Sinew 1",                                   18,  9, common},
    {"Fine Cloth",       "Linen Cloth 2, Thread 1",                              20, 10, uncommon},
    {"Cloth Padding",    "Fine Cloth 1, Thread 1, Wax 1",                        22, 10, uncommon},
    {"Leather Lining",   "Leather 2, Tanned Leather 1",                          22, 10, uncommon},
    {"Wood Binding",     "Hardwood Plank 1, Resin 1, Twine 1",                   18,  9, common},
    {"Herb Bundle",      "Wild Herb 3, Twine or Sinew 1",                        16,  8, common},
    {"Silk Scrap",       "Fine Cloth 1, Enchanted Dust 1",                       26, 12, rare},
    {"Polished Gem",     "Shiny Pebble 2, Enchanted Dust 1",                     30, 13, rare},
    {"Simple Trinket",   "Wild Herb 2, Copper Ore 1",                            20,  9, uncommon},
    {"Mana Ring",        "Simple Trinket 1, Blueberries 2, Wild Herb 1, Wax 1",  32, 12, uncommon},
    {"Lucky Charm",      "Simple Trinket 1, Wild Herb 2, Strawberries 1, Twine 1", 34, 13, rare},
    {"Focus Pendant",    "Simple Trinket 1, Wild Herb 3, Blueberries 2, Fine Cloth 1", 36, 14, rare},
    {"Arcane Ring",      "Silver Ingot 1, Wild Herb 2, Polished Gem 1",          38, 16, rare},
    {"Faith Charm",      "Simple Trinket 1, Silver Rivet 1, Wild Herb 3, Wax 1", 36, 14, rare},
    {"Arcane Lantern",   "Arcane Ring 1, Gold Rivet 1, Wild Herb 2, Resin 1, Hardwood Plank 1", 42, 17, rare},
    {"Simple Tome",      "Simple Trinket 1, Wild Herb 2, Copper Plate 1, Thread 1", 28, 11, common},
    {"Scripture Tome",   "Simple Tome 1, Silver Plate 1, Wild Herb 3, Fine Cloth 1, Wax 1", 40, 15, rare},
    {"Dim Lantern",      "Copper Plate 1, Wild Herb 1, Raw Fish 1, Resin 1",     24, 10, common},
    {"Ember Lantern",    "Gold Plate 1, Wild Herb 2, Blueberries 2, Resin 1, Polished Gem 1", 46, 18, rare},
    {"Smoky Lantern",    "Iron Plate 1, Wild Herb 2, Raw Fish 2, Charcoal 1",    30, 12, uncommon},
    {"Shadow Pendant",   "Iron Rivet 1, Wild Herb 3, Strawberries 2, Silk Scrap 1, Bone Shard 1", 38, 16, rare},
    {"Bunny Slippers",   "Bunny Fur 1, Lucky Rabbits Foot 1, Rabbit Ears 1, Rabbit Eye 1, Tanned Leather 1, "
                         "Slipper Lining 1",                                     40, 15, rare, "", 8},
};

constexpr Row COOKING[] = {
    {"Cooked Fish",      "Raw Fish 1, Herb Bundle 1",                            16,  6, common},
    {"Fruit Skewer",     "Strawberries 2, Blueberries 2, Herb Bundle 1",         18,  7, common},
    {"Hearty Stew",      "Raw Fish 2, Herb Bundle 1, Resin 1",                   26, 10, uncommon},
    {"Cure Blind",       "Herb Bundle 1, Resin 2",                               20,  9, common},
    {"Antidote",         "Herb Bundle 1, Resin 2",                               20,  9, common},
};

// The first word that a name holds decides; whole names come first.
struct NamedRange {
    std::string_view word;
    LevelRange range;
};
constexpr NamedRange ITEM_RANGES[] = {
    {"Copper Ore",     { 1,  5}},  {"Tin Ore",      { 1,  5}},  {"Iron Ore",  { 5, 10}},  {"Coal",     { 5, 10}},
    {"Silver Ore",     {10, 15}},  {"Gold Ore",     {15, 20}},  {"Oak Log",   { 5, 10}},  {"Pine Log", { 1,  5}},
    {"Hardwood Plank", {10, 15}},  {"Strawberries", { 1,  1}},  {"Blueberries", {1, 1}},  {"Raw Fish", { 1,  5}},
};
constexpr NamedRange WORD_RANGES[] = {
    {"copper",     { 1,  5}},  {"tin",    { 1,  5}},  {"bronze", { 1,  5}},  {"iron",     { 5, 10}},
    {"coal",       { 5, 10}},  {"steel",  {10, 15}},  {"silver", {15, 20}},  {"gold",     {20, LevelRange::OPEN}},
    {"oak",        { 5, 10}},  {"pine",   { 1,  5}},  {"hardwood", {10, 15}}, {"blueberry", {1, 1}},
    {"strawberry", { 1,  1}},  {"fish",   { 1,  5}},
};
// clang-format on

// "Twine or Sinew 1"
Ingredient read_ingredient(std::string_view text) {
    const auto blank = text.rfind(' ');
    Ingredient ingredient;
    std::from_chars(text.data() + blank + 1, text.data() + text.size(), ingredient.quantity);
    std::string_view names = text.substr(0, blank);
    for (auto end = names.find(" or "); end != std::string_view::npos; end = names.find(" or ")) {
        ingredient.names.emplace_back(names.substr(0, end));
        names.remove_prefix(end + 4);
    }
    ingredient.names.emplace_back(names);
    return ingredient;
}

template <std::size_t N>
std::vector<Recipe> read_rows(const Row (&rows)[N]) {
    std::vector<Recipe> recipes;
    for (const Row& row : rows) {
        Recipe recipe;
        recipe.item = row.item;
        for (const std::string& part : split(row.ingredients, ',')) {
            recipe.ingredients.push_back(read_ingredient(trim(part)));
        }
        if (!row.byproduct.empty()) recipe.byproducts.emplace_back(row.byproduct, 1);
        recipe.xp = row.xp;
        recipe.difficulty = row.difficulty;
        recipe.rarity = row.rarity;
        if (row.min_level > 0) recipe.min_level = row.min_level;
        recipes.push_back(std::move(recipe));
    }
    return recipes;
}

bool has_any_tag(const Item& item, std::initializer_list<std::string_view> tags) {
    return std::any_of(tags.begin(), tags.end(), [&item](std::string_view tag) { return item.has_tag(tag); });
}

// Such things are won, not made.
bool is_trophy(const Item& item) {
    return !item.set_id.empty() || item.set_size > 0 || is_one_of(item.rarity, {"epic", "legendary", "mythic"}) ||
           has_any_tag(item, {"set", "boss", "boss_loot", "world_boss", "worldboss"});
}

bool is_smithed(const Item& item) {
    if (is_one_of(item.slot, {"accessory", "lantern"})) return false;
    if (is_one_of(item.slot, {"weapon", "offhand", "shield"})) return true;
    if (has_any_tag(item, {"mage", "cleric", "thief"})) return false;
    if (is_one_of(item.slot, {"helmet", "chest", "legs", "gloves", "boots"})) return true;
    return contains_any(lower(item.name),
                        {"iron", "steel", "silver", "gold", "copper", "bronze", "ingot", "plate", "rivet"});
}

// Works out the materials of a piece of gear from how good it is: `tier` by rarity, `band` by level.
class GearRecipe {
public:
    explicit GearRecipe(const Item& item)
        : item_(item),
          name_(lower(item.name)),
          tier_(item.rarity == rare       ? 3
                : item.rarity == uncommon ? 2
                                          : 1),
          band_(item.level_req >= 9   ? 2
                : item.level_req >= 6 ? 1
                                      : 0),
          is_good_(tier_ >= 2 || band_ >= 1),
          is_excellent_(tier_ == 3 || band_ == 2) {}

    Recipe make() {
        if (is_smithed(item_)) {
            is_wooden_weapon() ? carve() : forge();
        } else if (item_.slot == "lantern" || item_.has_tag("lantern")) {
            build_lantern();
        } else if (item_.slot == "accessory" || item_.has_tag("accessory")) {
            add("Simple Trinket", 1);
            if (is_good_) add("Polished Gem", 1);
            if (is_excellent_) add("Enchanted Dust", 1);
        } else if (has_any_tag(item_, {"mage", "cleric"})) {
            sew_cloth();
        } else if (item_.has_tag("thief")) {
            sew_leather();
        } else {
            add("Leather Strap", 1 + band_);
            if (is_good_) add("Resin", 1);
            if (is_excellent_) add("Polished Gem", 1);
        }
        recipe_.item = item_.name;
        recipe_.xp = 8 + 2 * item_.level_req + 4 * tier_;
        recipe_.difficulty = static_cast<double>(6 + item_.level_req + 2 * tier_);
        recipe_.rarity = item_.rarity;
        if (item_.level_req > 1) recipe_.min_level = item_.level_req;
        recipe_.from_catalogue = true;
        return std::move(recipe_);
    }

private:
    void add(std::string_view material, std::int64_t quantity) {
        recipe_.ingredients.push_back({{std::string(material)}, quantity});
    }
    bool worn_as(std::initializer_list<std::string_view> slots) const { return is_one_of(item_.slot, slots); }

    bool is_wooden_weapon() const {
        return item_.slot == "weapon" && (contains_any(name_, {"wand", "staff"}) ||
                                          (contains(name_, "mace") && contains_any(name_, {"wood", "oak"})));
    }

    void carve() {
        add("Hardwood Plank", 1 + tier_ + band_);
        if (is_good_) add("Wood Binding", 1);
        if (is_excellent_) {
            add("Resin", 1);
            add("Polished Gem", 1);
        }
    }

    std::string_view metal() const {
        for (const std::string_view metal : {"Gold", "Silver", "Steel", "Iron", "Bronze", "Copper"}) {
            if (contains(name_, lower(metal))) return metal;
        }
        return tier_ == 3 ? "Silver" : tier_ == 2 ? "Steel" : "Iron";
    }

    void forge() {
        const std::string_view of = metal();
        add(fmt::format("{} Ingot", of), 1 + tier_ + band_ + (worn_as({"weapon", "chest"}) ? 1 : 0));
        if (worn_as({"helmet", "chest", "legs", "gloves", "boots"})) add("Leather Strap", tier_ + band_);
        if (worn_as({"weapon", "offhand", "shield"})) {
            add("Hardwood Plank", band_ >= 1 ? 2 : 1);
            if (is_good_) add("Wood Binding", 1);
        }
        if (is_good_) {
            const std::string_view rivet = of == "Bronze" ? "Copper" : of == "Steel" ? "Iron" : of;
            add(fmt::format("{} Rivet", rivet), 1);
        }
        if (is_excellent_) add("Polished Gem", 1);
    }

    void build_lantern() {
        add("Hardwood Plank", 1 + band_);
        add("Resin", tier_);
        if (is_good_) add("Polished Gem", 1);
        if (band_ == 2) add("Wax", 1);
    }

    void sew_cloth() {
        const std::int64_t size = worn_as({"chest"}) ? 3 : worn_as({"helmet", "gloves", "boots"}) ? 1 : 2;
        add("Fine Cloth", size + tier_ - 1 + band_);
        add("Thread", 1 + band_);
        if (worn_as({"chest", "legs"})) add("Cloth Padding", tier_ + (band_ >= 1 ? 1 : 0));
        if (worn_as({"boots", "gloves"})) add("Twine", 1);
        if (is_good_) add("Wax", 1);
        if (is_excellent_) add("Silk Scrap", 1);
    }

    void sew_leather() {
        add("Leather", 1 + tier_ + band_);
        add("Leather Strap", tier_ + band_);
        if (worn_as({"chest", "legs"})) add("Leather Lining", tier_ + (band_ >= 1 ? 1 : 0));
        if (is_good_) add("Tanned Leather", 1);
        if (is_excellent_) add("Sinew", 1);
    }

    const Item& item_;
    std::string name_;
    std::int64_t tier_, band_;
    bool is_good_, is_excellent_;
    Recipe recipe_;
};

struct RecipeBook {
    std::vector<Recipe> smithing = read_rows(SMITHING), crafting = read_rows(CRAFTING), cooking = read_rows(COOKING);

    RecipeBook() {
        std::set<std::string> known;
        for (const auto* recipes : {&smithing, &crafting, &cooking}) {
            for (const Recipe& recipe : *recipes) known.insert(recipe.item);
        }
        for (const CatalogueEntry& entry : item_catalogue()) {
            const Item& item = *entry.item;
            if (item.type != "equipment" || is_trophy(item) || !known.insert(item.name).second) continue;
            (is_smithed(item) ? smithing : crafting).push_back(GearRecipe(item).make());
        }
    }
};

const RecipeBook& book() {
    static const RecipeBook written;
    return written;
}

// A stack that says it holds nothing still holds the piece that is there.
std::int64_t held(const StackedItem& stack) { return std::max<std::int64_t>(1, stack.quantity); }

Tally count_by_name(const std::vector<StackedItem>& stacks) {
    Tally count;
    for (const StackedItem& stack : stacks) count.add(stack.item.name, held(stack));
    return count;
}

// The alternative that there is most of; the earlier one of equals.
const std::string& most_plentiful(const Ingredient& ingredient, const Tally& count) {
    return *std::max_element(ingredient.names.begin(), ingredient.names.end(),
                             [&count](const std::string& a, const std::string& b) { return count[a] < count[b]; });
}

} // namespace

const std::vector<Recipe>& recipes_of(std::string_view profession) {
    static const std::vector<Recipe> none;
    if (equal_ignoring_case(profession, "smithing")) return book().smithing;
    if (equal_ignoring_case(profession, "crafting")) return book().crafting;
    if (equal_ignoring_case(profession, "cooking")) return book().cooking;
    return none;
}

LevelRange level_range_of(const Recipe& recipe) {
    if (recipe.min_level) return {*recipe.min_level, std::max(*recipe.min_level, LevelRange::OPEN)};
    if (recipe.difficulty <= 9) return {1, 5};
    if (recipe.difficulty <= 12) return {5, 10};
    if (recipe.difficulty <= 15) return {10, 15};
    if (recipe.difficulty <= 18) return {15, 20};
    return {20, LevelRange::OPEN};
}

std::optional<LevelRange> level_range_of_item(std::string_view name) {
    for (const NamedRange& row : ITEM_RANGES) {
        if (row.word == name) return row.range;
    }
    const std::string small = lower(name);
    for (const NamedRange& row : WORD_RANGES) {
        if (contains(small, row.word)) return row.range;
    }
    return std::nullopt;
}

std::string format_min_level(std::int64_t level) { return fmt::format("level {}+", std::max<std::int64_t>(1, level)); }

std::string format_difficulty(const Recipe& recipe) {
    return fmt::format("{:.{}f}", recipe.difficulty, recipe.from_catalogue ? 1 : 0);
}

std::string format_ingredients(const Recipe& recipe) {
    std::vector<std::string> parts;
    for (const Ingredient& ingredient : recipe.ingredients) {
        parts.push_back(fmt::format("{}x {}", ingredient.quantity, join(ingredient.names, " or ")));
    }
    return join(parts, ", ");
}

bool has_materials(const std::vector<StackedItem>& stacks, const Recipe& recipe) {
    const Tally count = count_by_name(stacks);
    return std::all_of(recipe.ingredients.begin(), recipe.ingredients.end(), [&count](const Ingredient& ingredient) {
        return count[most_plentiful(ingredient, count)] >= ingredient.quantity;
    });
}

std::int64_t shortfall(const std::vector<StackedItem>& stacks, const Ingredient& ingredient) {
    const Tally count = count_by_name(stacks);
    return std::max<std::int64_t>(0, ingredient.quantity - count[most_plentiful(ingredient, count)]);
}

void consume_materials(std::vector<StackedItem>& stacks, const Recipe& recipe) {
    Tally remaining = count_by_name(stacks), wanted;
    for (const Ingredient& ingredient : recipe.ingredients) {
        const std::string& name = most_plentiful(ingredient, remaining);
        wanted.add(name, ingredient.quantity);
        remaining.add(name, -ingredient.quantity);
    }
    std::vector<StackedItem> left;
    left.reserve(stacks.size());
    for (StackedItem& stack : stacks) {
        const std::int64_t taken = bound<std::int64_t>(wanted[stack.item.name], 0, held(stack));
        wanted.add(stack.item.name, -taken);
        if (taken == held(stack)) continue;
        stack.quantity -= taken;
        left.push_back(std::move(stack));
    }
    stacks = std::move(left);
}

LanternLight lantern_light(const Item* lantern) {
    if (!lantern || lantern->name.empty()) return {};
    static const Tally difficulties = [] {
        Tally found;
        for (const auto* recipes : {&book().smithing, &book().crafting, &book().cooking}) {
            for (const Recipe& recipe : *recipes) {
                if (!contains(lower(recipe.item), "lantern")) continue;
                found.set(recipe.item, static_cast<std::int64_t>(recipe.difficulty));
            }
        }
        return found;
    }();
    static const auto extremes = std::minmax_element(difficulties.begin(), difficulties.end(),
                                                     [](const auto& a, const auto& b) { return a.second < b.second; });
    const auto lowest = static_cast<double>(extremes.first->second);
    const auto highest = static_cast<double>(extremes.second->second);
    const auto difficulty = static_cast<double>(difficulties.get(lantern->name, lantern->level_req));
    const double quality = bound((difficulty - lowest) / (highest - lowest), 0.0, 1.0);
    return {0.75 + 0.55 * quality, 0.65 + 0.35 * quality};
}

} // namespace qm
