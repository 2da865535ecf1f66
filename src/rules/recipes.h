// What the crafting professions can make, from which materials, and from which level on. Besides the recipes of the
// table there is one for every piece of gear without one, made from what the item is.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "model/item.h"

namespace qm {

struct Ingredient {
    std::vector<std::string> names; // any one of them, but only one, gives the whole quantity
    std::int64_t quantity = 1;
    bool operator==(const Ingredient&) const = default;
};

struct Recipe {
    std::string item;
    std::vector<Ingredient> ingredients;
    std::vector<std::pair<std::string, std::int64_t>> byproducts;
    std::int64_t xp = 0;
    double difficulty = 0;
    std::string rarity = "common"; // of the product
    std::optional<std::int64_t> min_level;
    bool from_catalogue = false; // made from the item, not written by hand
};

// A profession's recipes in the order of the crafting menu. "Smithing", "Crafting" and "Cooking", in any letter case,
// have some; others have none.
const std::vector<Recipe>& recipes_of(std::string_view profession);

// Levels of a profession. The open end stands for "and above".
struct LevelRange {
    static constexpr std::int64_t OPEN = 999;
    std::int64_t low = 1, high = OPEN;
    bool operator==(const LevelRange&) const = default;
};
LevelRange level_range_of(const Recipe& recipe);
// Where something is gathered or made, told from its name alone.
std::optional<LevelRange> level_range_of_item(std::string_view name);

std::string format_min_level(std::int64_t level);     // "level 5+"
std::string format_difficulty(const Recipe& recipe);  // "12"; "13.0" for a recipe made from its item
std::string format_ingredients(const Recipe& recipe); // "3x Wild Herb, 1x Twine or Sinew"

bool has_materials(const std::vector<StackedItem>& stacks, const Recipe& recipe);
// How many pieces are still needed, of the alternative that there is most of.
std::int64_t shortfall(const std::vector<StackedItem>& stacks, const Ingredient& ingredient);
// Takes the recipe's materials from the first stacks that hold them. Of alternatives it takes the one of which there is
// most.
void consume_materials(std::vector<StackedItem>& stacks, const Recipe& recipe);

// How far and how brightly a lantern shines, as factors: the harder to make, the better. Without one both are 1.
struct LanternLight {
    double radius = 1, brightness = 1;
};
LanternLight lantern_light(const Item* lantern);

} // namespace qm
