/*
 * Checks how the "Requires" lines of a catalogue turn into nodes with prices and prerequisites,
 * and what follows from them: finding nodes, cleaning saved ranks, counting points and deciding
 * what a class may see and buy. The functions under test take no catalogue and work on the one in
 * use, so the fixture puts a small one in place for each test. The last test does the same with
 * the game's text and buys its way through the tree.
 */
#include "rules/skilltree_system.h"

#include <gmock/gmock.h>

#include "fighters.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Heal stands in both sections, so lookups and prerequisites have to choose between two nodes of
// that name.
constexpr std::string_view TREES = R"(***Warrior Tree***
Shield Line;
Name: Rim Knock
Requires: 1 SP
Name: Heal
Requires: 1 SP, Rim Knock
Name: Greater Heal x5
Requires: 1/2/3 SP, greater heal, Shiny Boots
Name: Last Stand
Requires: 2 SP and all previous abilities
***Mage Tree***
Fire Line;
Name: Heal
Requires: Greater Heal (SP 4)
Name: Spark x2
Requires: see page 1/2, then 3 / 4 / 5
Name: Flame
Requires: Rim Knocks, spark!
)";

std::vector<std::string> ids(const std::vector<const qm::SkillTreeNode*>& nodes) {
    std::vector<std::string> list;
    for (const qm::SkillTreeNode* node : nodes) list.push_back(node->id);
    return list;
}

} // namespace

class SkillTree : public testing::Test {
    // Stays in use as long as the fixture lives, and the test framework builds a new fixture for
    // each test.
    OwnCatalogue catalogue_{TREES};
};

TEST_F(SkillTree, ReadsCostsAndPrerequisitesFromTheRequirements) {
    struct Case {
        const char* id;
        std::vector<std::int64_t> costs;
        std::vector<std::string> prerequisites;
    };
    for (const Case& c : std::vector<Case>{{"shieldline:rimknock", {1}, {}},
                                           {"shieldline:heal", {1}, {"Rim Knock"}},
                                           {"shieldline:greaterhealx5", {1, 2, 3}, {"Heal"}},
                                           {"shieldline:laststand", {2}, {}},
                                           {"fireline:heal", {4}, {"Greater Heal"}},
                                           {"fireline:sparkx2", {3, 4, 5}, {}},
                                           {"fireline:flame", {}, {"Spark"}}}) {
        const qm::SkillTreeNode* node = qm::get_node_by_id(c.id);
        ASSERT_TRUE(node) << c.id;
        EXPECT_EQ(node->sp_costs, c.costs) << c.id;
        EXPECT_EQ(node->prerequisite_names, c.prerequisites) << c.id;
    }
}

TEST_F(SkillTree, FindsNodesByIdAndName) {
    EXPECT_EQ(qm::find_node(" greater heal ")->id, "shieldline:greaterhealx5");
    // Without a section, the Heal that comes first in the text is found.
    EXPECT_EQ(qm::find_node("Heal")->id, "shieldline:heal");
    EXPECT_EQ(qm::find_node("Heal", "FIRE line")->id, "fireline:heal");
    // For a name the section is just a preference, so Spark is found in another one. An id
    // together with a different section gives null.
    EXPECT_EQ(qm::find_node("Spark", "Shield Line")->id, "fireline:sparkx2");
    EXPECT_EQ(qm::find_node("fireline:heal", "Shield Line"), nullptr);
    EXPECT_EQ(qm::find_node(" "), nullptr);
    EXPECT_THAT(ids(qm::list_nodes("fire line")), ElementsAre("fireline:heal", "fireline:sparkx2", "fireline:flame"));
    EXPECT_THAT(qm::list_nodes(), SizeIs(7));
}

TEST_F(SkillTree, CleansRanks) {
    const qm::Tally clean{{"shieldline:greaterhealx5", 5}, {"shieldline:rimknock", 1}};
    // Names become ids, and two names of one node share one entry, capped at its 5 ranks. The text
    // "3" counts as a number and is capped at 1, the single rank of Rim Knock. Negative, null and
    // list values are dropped, as are unknown and empty names.
    EXPECT_EQ(qm::normalize_tree_ranks(qm::parse_json(
                  R"({"RIM KNOCK": "3", "greater heal": 2.9, "Greater Heal x5": 99, "Heal": -1, "Spark": null,
                      "Unknown": 4, "": 1, "Flame": [1]})")),
              clean);
    EXPECT_EQ(qm::normalize_tree_ranks(clean), clean);
    EXPECT_EQ(qm::normalize_tree_ranks(qm::parse_json("[1, 2]")), qm::Tally{});
    // Greater Heal has three prices for five ranks, and the last one repeats: 1 + 2 + 3 + 3 + 3 =
    // 12.
    EXPECT_EQ(qm::spent_points(clean), 1 + 12);
}

TEST_F(SkillTree, EachRankHasItsPrice) {
    const qm::SkillTreeNode& node = *qm::find_node("Greater Heal");
    std::vector<std::int64_t> costs;
    for (std::int64_t rank = -1; rank <= 4; ++rank) costs.push_back(qm::next_rank_cost(node, rank));
    // Ranks below zero pay the first price, and ranks past the list pay the last.
    EXPECT_THAT(costs, ElementsAre(1, 1, 2, 3, 3, 3));
    // Flame's line names no price, which means 1 point and not a free node.
    EXPECT_EQ(qm::next_rank_cost(*qm::find_node("Flame"), 0), 1);
}

TEST_F(SkillTree, WhatIsRequiredComesFirst) {
    const auto check = [](const char* node, const qm::Tally& ranks) {
        const qm::PrerequisiteCheck result = qm::prerequisites_met(*qm::find_node(node), ranks);
        // A refusal always carries a reason, and a reason always means refusal.
        EXPECT_EQ(result.met, result.reason.empty());
        return result.reason;
    };
    EXPECT_EQ(check("Rim Knock", {}), "");
    EXPECT_EQ(check("Heal", {}), "requires Rim Knock");
    EXPECT_EQ(check("Heal", {{"rim knock", 1}}), "");
    // The Heal of the same section is meant.
    EXPECT_EQ(check("Greater Heal", {{"fireline:heal", 1}}), "requires Heal");
    // Of the three nodes before Last Stand in its section, Greater Heal is still missing.
    EXPECT_EQ(check("Last Stand", {{"Rim Knock", 1}, {"Heal", 1}}), "requires all previous Shield Line nodes");
    EXPECT_EQ(check("Last Stand", {{"Rim Knock", 1}, {"Heal", 1}, {"Greater Heal", 1}}), "");
}

TEST_F(SkillTree, ClassesSeeAndBuyTheirOwn) {
    EXPECT_THAT(qm::sections_for_jobclass("warrior"), ElementsAre("Shield Line"));
    EXPECT_THAT(qm::sections_for_jobclass(""), ElementsAre("Shield Line", "Fire Line"));
    // An unknown class is shown all sections, but may not buy from one that belongs to another
    // class. Thief is a known class without a section here, so its list is empty.
    EXPECT_THAT(qm::sections_for_jobclass("Juggler"), ElementsAre("Shield Line", "Fire Line"));
    EXPECT_THAT(qm::sections_for_jobclass("Thief"), IsEmpty());
    EXPECT_TRUE(qm::section_allowed_for_jobclass("fire LINE", "Mage"));
    EXPECT_FALSE(qm::section_allowed_for_jobclass("Fire Line", "Warrior"));
    EXPECT_FALSE(qm::section_allowed_for_jobclass("Fire Line", "Juggler"));
    EXPECT_TRUE(qm::section_allowed_for_jobclass("Fire Line", ""));

    // Sections that the catalogue gives to nobody follow the table of classes.
    const std::vector<std::string> others{" World Turtle Form ", "", "Bow Line", "Shield/Swordsman Combo"};
    // Names are trimmed and empty ones skipped, and the hyphen in the class name makes no
    // difference.
    EXPECT_THAT(qm::sections_for_jobclass("Beast-Master", others), ElementsAre("World Turtle Form"));
    EXPECT_THAT(qm::sections_for_jobclass("Bowman", others), ElementsAre("Bow Line"));
    EXPECT_TRUE(qm::section_allowed_for_jobclass("Shield/Swordsman Combo", "WARRIOR"));
    EXPECT_FALSE(qm::section_allowed_for_jobclass("Shield/Swordsman Combo", "Archer"));
    EXPECT_TRUE(qm::section_allowed_for_jobclass("Shield/Swordsman Combo", "Juggler"));
}

// Every ability of the game can be reached by buying in some order, with the points of a finite life.
TEST(SkillTreeOfTheGame, EverythingCanBeLearned) {
    const OwnCatalogue catalogue(game_text());
    qm::Tally ranks;
    // Goes over the nodes until a whole pass adds nothing. Each further pass needs at least one
    // new node, so the loop ends.
    for (bool learned = true; learned;) {
        learned = false;
        for (const qm::SkillTreeNode* node : qm::list_nodes()) {
            if (ranks.has(node->id) || !qm::prerequisites_met(*node, ranks).met) continue;
            EXPECT_TRUE(qm::section_allowed_for_jobclass(node->section, node->tree_owner)) << node->id;
            ranks.set(node->id, 1);
            learned = true;
        }
    }
    EXPECT_GT(ranks.size(), 150u);
    // Nodes that wait for each other in a circle, or for something nobody can buy, would be left
    // out and make this smaller.
    EXPECT_EQ(ranks.size(), qm::list_nodes().size());
}
