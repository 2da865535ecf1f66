/*
 * Checks the recipes of the three making professions: that they are complete and consistent, which
 * levels they suit, and how materials are found and used up. The helpers fetch a recipe by name,
 * build a bag of stacks from catalogue names and turn a bag back into readable lines. The tests on
 * materials check has_materials before they call consume_materials, which changes the bag in
 * place. The last test covers the light of lanterns.
 */
#include "rules/recipes.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "model/item_catalogue.h"

using qm::LevelRange;
using qm::Recipe;
using qm::StackedItem;
using testing::ElementsAre;

namespace {

// The result refers into the list that recipes_of hands out, so that list must outlive the call. A
// missing recipe throws, so a misspelt name is reported as such.
const Recipe& recipe_for(std::string_view profession, std::string_view item) {
    for (const Recipe& recipe : qm::recipes_of(profession)) {
        if (recipe.item == item) return recipe;
    }
    throw std::runtime_error(fmt::format("no {} recipe for {}", profession, item));
}

// Names must be in the catalogue, since the item is copied without a check for null.
std::vector<StackedItem> bag(std::initializer_list<std::pair<const char*, std::int64_t>> things) {
    std::vector<StackedItem> stacks;
    for (const auto& [name, quantity] : things) stacks.push_back({*qm::catalogue_item(name), quantity});
    return stacks;
}

std::vector<std::string> contents(const std::vector<StackedItem>& stacks) {
    std::vector<std::string> lines;
    for (const StackedItem& stack : stacks) lines.push_back(fmt::format("{} {}", stack.item.name, stack.quantity));
    return lines;
}

} // namespace

TEST(Recipes, GearWithoutOneGetsARecipeOfItsOwn) {
    // The case of the profession doesn't matter. The counts are exact and change with the
    // catalogue.
    EXPECT_EQ(qm::recipes_of("Smithing").size(), 55u);
    EXPECT_EQ(qm::recipes_of("crafting").size(), 74u);
    EXPECT_EQ(qm::recipes_of("COOKING").size(), 5u);
    EXPECT_TRUE(qm::recipes_of("Fishing").empty());

    struct Case {
        const char *profession, *item, *ingredients;
        std::int64_t xp;
        const char* difficulty;
        std::int64_t min_level;
    };
    // A minimum level of 0 stands for a recipe that has none. Where the difficulty has a decimal,
    // the experience is twice the difficulty less 4: 21.0 gives 38 and 9.0 gives 14. The
    // difficulty of the Herb Bundle is shown without one.
    for (const Case& c : {
             Case{"smithing", "Broken Sword", "3x Iron Ingot, 1x Hardwood Plank", 14, "9.0", 0},
             Case{"smithing", "Tower Shield",
                  "6x Silver Ingot, 2x Hardwood Plank, 1x Wood Binding, 1x Silver Rivet, 1x Polished Gem", 38, "21.0",
                  9},
             Case{"smithing", "Rune Staff", "6x Hardwood Plank, 1x Wood Binding, 1x Resin, 1x Polished Gem", 38, "21.0",
                  9},
             Case{"crafting", "Sage Robe", "7x Fine Cloth, 3x Thread, 4x Cloth Padding, 1x Wax, 1x Silk Scrap", 38,
                  "21.0", 9},
             Case{"crafting", "Leather Pants", "2x Leather, 1x Leather Strap, 1x Leather Lining", 18, "11.0", 3},
             Case{"crafting", "Guard's Lantern", "1x Hardwood Plank, 1x Resin", 18, "11.0", 3},
             Case{"crafting", "Old Jacket", "1x Leather Strap", 14, "9.0", 0},
             Case{"crafting", "Herb Bundle", "3x Wild Herb, 1x Twine or Sinew", 16, "8", 0},
         }) {
        const Recipe& recipe = recipe_for(c.profession, c.item);
        EXPECT_EQ(qm::format_ingredients(recipe), c.ingredients) << c.item;
        EXPECT_EQ(recipe.xp, c.xp) << c.item;
        EXPECT_EQ(qm::format_difficulty(recipe), c.difficulty) << c.item;
        EXPECT_EQ(recipe.min_level.value_or(0), c.min_level) << c.item;
    }
}

TEST(Recipes, AreMadeOfThingsThatExist) {
    // One set for all three professions, so an item made by two of them is found as well. Charcoal
    // is the one allowed to appear twice.
    std::set<std::string> made;
    for (const char* profession : {"smithing", "crafting", "cooking"}) {
        for (const Recipe& recipe : qm::recipes_of(profession)) {
            EXPECT_NE(qm::find_item(recipe.item), nullptr) << recipe.item;
            EXPECT_TRUE(made.insert(recipe.item).second || recipe.item == "Charcoal") << recipe.item << " twice";
            for (const qm::Ingredient& ingredient : recipe.ingredients) {
                EXPECT_GT(ingredient.quantity, 0) << recipe.item;
                // Each alternative has to exist, even though one of them is enough to make the
                // item.
                for (const std::string& name : ingredient.names) {
                    EXPECT_NE(qm::catalogue_item(name), nullptr) << recipe.item << " needs " << name;
                }
            }
        }
    }
}

TEST(Recipes, HaveALevelRange) {
    struct Case {
        const char *profession, *item;
        LevelRange range;
    };
    // Leather Pants start at 3, their minimum level above, while the Broken Sword has no minimum
    // and gets the lowest range.
    for (const Case& c : {Case{"smithing", "Copper Ingot", {1, 5}}, Case{"smithing", "Steel Ingot", {10, 15}},
                          Case{"smithing", "Steel Cuirass", {20, 999}}, Case{"crafting", "Bunny Slippers", {8, 999}},
                          Case{"crafting", "Leather Pants", {3, 999}}, Case{"smithing", "Broken Sword", {1, 5}}}) {
        EXPECT_EQ(qm::level_range_of(recipe_for(c.profession, c.item)), c.range) << c.item;
    }
    // The two spellings of silver ore have different ranges, so this lookup depends on case.
    const std::map<std::string, LevelRange> items{
        {"Gold Ore", {15, 20}}, {"Golden Carp", {20, 999}}, {"Silver Ore", {10, 15}}, {"silver ore", {15, 20}}};
    for (const auto& [name, range] : items) EXPECT_EQ(qm::level_range_of_item(name), range) << name;
    EXPECT_EQ(qm::level_range_of_item("Wild Herb"), std::nullopt);
    EXPECT_EQ(qm::level_range_of_item(""), std::nullopt);
}

TEST(Recipes, TakeTheAlternativeOfWhichThereIsMost) {
    const Recipe& bundle = recipe_for("crafting", "Herb Bundle");
    // The bundle takes 3 of the 4 herbs across both stacks: the first is used up and removed, the
    // second keeps 1. Of twine and sinew it takes the sinew, as there are 3 of it against 1, and
    // leaves 2.
    auto stacks = bag({{"Wild Herb", 2}, {"Twine", 1}, {"Potion", 1}, {"Wild Herb", 2}, {"Sinew", 3}});
    ASSERT_TRUE(qm::has_materials(stacks, bundle));
    qm::consume_materials(stacks, bundle);
    EXPECT_THAT(contents(stacks), ElementsAre("Twine 1", "Potion 1", "Wild Herb 1", "Sinew 2"));
    // One herb is left where three are needed.
    EXPECT_FALSE(qm::has_materials(stacks, bundle));

    // Without sinew the twine must do, and stacks that reach zero disappear.
    stacks = bag({{"Wild Herb", 3}, {"Twine", 1}});
    ASSERT_TRUE(qm::has_materials(stacks, bundle));
    qm::consume_materials(stacks, bundle);
    EXPECT_TRUE(stacks.empty());

    // A copy, so that the shared recipe stays as it is. One twine and one sinew don't make the 2
    // that are asked for, because a single alternative has to cover the whole amount.
    Recipe rope = bundle;
    rope.ingredients = {{{"Twine", "Sinew"}, 2}};
    EXPECT_FALSE(qm::has_materials(bag({{"Twine", 1}, {"Sinew", 1}}), rope)) << "alternatives don't add up";
}

TEST(Recipes, LanternsShineAsTheyAreHardToMake) {
    struct Case {
        const char* lantern;
        double radius, brightness;
    };
    // The Smoky Lantern lies a quarter of the way from the Dim to the Ember one in both values:
    // 0.75 + 0.25 * 0.55 = 0.8875 and 0.65 + 0.25 * 0.35 = 0.7375.
    for (const Case& c : {Case{"Dim Lantern", 0.75, 0.65}, Case{"Smoky Lantern", 0.8875, 0.7375},
                          Case{"Ember Lantern", 1.3, 1.0}, Case{"Will-o-Wisp Lamp", 0.75, 0.65}}) {
        const qm::LanternLight light = qm::lantern_light(qm::catalogue_item(c.lantern));
        EXPECT_DOUBLE_EQ(light.radius, c.radius) << c.lantern;
        EXPECT_DOUBLE_EQ(light.brightness, c.brightness) << c.lantern;
    }
    // No lantern at all is a valid question, and its radius is wider than that of the dimmest one.
    EXPECT_EQ(qm::lantern_light(nullptr).radius, 1.0);
}
