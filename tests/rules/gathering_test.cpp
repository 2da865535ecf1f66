/*
 * Checks the rules around gathering nodes: in which season a node refuses, which items serve as
 * tools for a skill, and what a node yields. Nodes are built by node_of with just a skill and an
 * item, so that the values they leave out must be filled in by yield_of and icon_row_of. A later
 * step sets those values by hand to see that they win.
 */
#include "rules/gathering.h"

#include <gtest/gtest.h>

#include "model/item_catalogue.h"

namespace qm {
namespace {

NodeCell node_of(std::string skill, std::string item) {
    NodeCell node;
    node.skill = std::move(skill);
    node.item = std::move(item);
    return node;
}

TEST(Gathering, SeasonsCloseWaterAndBushes) {
    // A season that isn't known, such as monsoon, counts as winter, and autumn is the same as
    // fall. Only fishing and foraging depend on the season here: mining goes on in winter even
    // with a herb as its item.
    const struct {
        const char *skill, *item, *season, *refusal;
    } cases[] = {
        {"fishing", "", "winter", "Fishing is unavailable during winter."},
        {"fishing", "", "monsoon", "Fishing is unavailable during winter."},
        {"fishing", "", "Spring", ""},
        {"mining", "Wild Herb", "winter", ""},
        {"foraging", "Mushroom", "", "No berries or herbs can be foraged during winter."},
        {"foraging", "Mushroom", "fall", ""},
        {"foraging", "Wild Herb", "spring", ""},
        {"foraging", "Wild Herb", "autumn", "Wild herbs are out of season in Fall."},
        {"foraging", "Blue Herb", "spring", ""},
        {"foraging", "Strawberries", "summer", ""},
        {"foraging", "Strawberries", "spring", "Strawberries are out of season in Spring."},
        {"foraging", "Blueberries", "autumn", ""},
        {"foraging", "Blueberries", "summer", "Blueberries are out of season in Summer."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(season_refusal(node_of(c.skill, c.item), c.season), c.refusal) << c.item << " in " << c.season;
    }
}

TEST(Gathering, TheCataloguesToolsServeTheirProfessions) {
    const struct {
        const char *skill, *item;
        // The relation isn't mutual: a pickaxe serves for woodcutting, but an axe doesn't serve
        // for mining.
        bool serves;
    } cases[] = {
        {"mining", "Beginner Pickaxe", true}, {"mining", "Sturdy Axe", false},
        {"woodcutting", "Sturdy Axe", true},  {"woodcutting", "Beginner Pickaxe", true},
        {"fishing", "Fishing Rod", true},     {"cooking", "Cooking Pot", true},
        {"cooking", "Potion", false},         {"smithing", "Smithing Hammer", true},
        {"crafting", "Crafting Kit", true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(practice_of(c.skill)->is_tool(*catalogue_item(c.item)), c.serves) << c.item << " for " << c.skill;
    }
    Item tagged = profession_reward_item("Old Faithful", "");
    // Nothing in the name tells that this is a rod, so the tag alone must do it. Its capitals, and
    // those of the skill, make no difference.
    tagged.tags = {"ROD"};
    EXPECT_TRUE(practice_of("Fishing")->is_tool(tagged));
}

TEST(Gathering, WhatANodeLeavesOutFollowsFromItsSkillAndItsItem) {
    const Yield plain = yield_of(node_of("woodcutting", ""), *practice_of("woodcutting"));
    EXPECT_EQ(std::tie(plain.item, plain.xp, plain.difficulty, plain.least_level), std::tuple("Oak Log", 16, 9.0, 1));
    // A failure still earns something, here 5 of the 16 points. With the 2 points set further down
    // it earns 1, where a third rounded down would be nothing.
    EXPECT_EQ(plain.xp_of_failure(), 5);

    NodeCell gold = node_of("mining", "Gold Ore");
    EXPECT_EQ(yield_of(gold, *practice_of("mining")).least_level, 15);
    EXPECT_EQ(icon_row_of(gold), 2);
    gold.levels = NodeCell::Levels{2, 3};
    // Zero is a row like any other and must not be taken for a missing icon, which would give row
    // 2 for gold.
    gold.icon = 0;
    gold.xp = 2;
    EXPECT_EQ(yield_of(gold, *practice_of("mining")).least_level, 2);
    EXPECT_EQ(yield_of(gold, *practice_of("mining")).xp_of_failure(), 1);
    EXPECT_EQ(icon_row_of(gold), 0);
}

} // namespace
} // namespace qm
