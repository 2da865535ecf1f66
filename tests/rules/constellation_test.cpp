/*
 * Checks the star map that constellation_of builds from a job's skill tree, and the arrow-key
 * movement over it. Tests that need a skill tree hold an OwnCatalogue while they call
 * constellation_of, because that object puts its text in force and takes it out again when it
 * dies. The arrow rules are tried on a hand-built Constellation instead, so that distances and
 * links can be set exactly. The last test looks at the angles of the spokes alone.
 */
#include "rules/constellation.h"

#include <gmock/gmock.h>

#include <numbers>
#include <set>

#include "fighters.h"
#include "rules/constellation_spokes.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr double PI = std::numbers::pi;
// The y axis grows downwards, so up is negative.
constexpr Spot LEFT{-1, 0}, RIGHT{1, 0}, UP{0, -1}, DOWN{0, 1};

TEST(Constellation, TheArrowKeysLeadFromTheFirstStarToEveryOtherInEveryClass) {
    const OwnCatalogue catalogue(game_text());
    for (const char* job : {"Warrior", "Mage", "Cleric", "Thief", "Archer", "Lancer", "Beast Master"}) {
        const Constellation sky = constellation_of(job);
        ASSERT_GT(sky.stars.size(), 10u) << job;
        std::set<std::size_t> reached{0};
        // A depth-first walk with the vector as its stack. A star goes on it only when first
        // reached, so the walk ends even where star_towards stays put or leads back.
        for (std::vector<std::size_t> ahead{0}; !ahead.empty();) {
            const std::size_t from = ahead.back();
            ahead.pop_back();
            for (const Spot way : {LEFT, RIGHT, UP, DOWN}) {
                if (const std::size_t to = star_towards(sky, from, way); reached.insert(to).second) ahead.push_back(to);
            }
        }
        for (std::size_t star = 0; star < sky.stars.size(); ++star) {
            const auto& [node, branch, place] = sky.stars[star];
            EXPECT_TRUE(reached.contains(star)) << job << ": " << node.name;
            EXPECT_TRUE(place.x >= 0.04 && place.x <= 0.96 && place.y >= 0.04 && place.y <= 0.96) << node.name;
            // Comparing with earlier stars only takes each pair once and never a star with itself.
            for (std::size_t other = 0; other < star; ++other) {
                EXPECT_GT((place - sky.stars[other].place).length(), 0.025) << job << ": " << node.name;
            }
        }
    }
}

TEST(Constellation, LinksWhatIsRequiredAndEndsOnACycle) {
    const OwnCatalogue catalogue(R"(***Mage Tree***
Fire Line;
Name: Spark
Requires: 1 SP, Nothing Known
Name: Flame
Requires: 1 SP, Spark
Name: Blaze
Requires: 1 SP and all previous abilities
Ice Line;
Name: Spark
Requires: 1 SP and all previous abilities
Name: Hen
Requires: 1 SP, Egg
Name: Egg
Requires: 1 SP, Hen
)");
    using Edge = Constellation::Edge;
    const Constellation sky = constellation_of("Mage");
    // Stars are numbered in the order of the text, so the Ice Line's Spark is 3, Hen 4 and Egg 5.
    // Flame requires a Spark and is linked from both of that name, 0 and 3. Blaze requires all
    // before it but is linked from Flame alone, and the unknown requirement adds no edge.
    EXPECT_THAT(sky.edges, ElementsAre(Edge{0, 1}, Edge{3, 1}, Edge{5, 4}, Edge{4, 5}, Edge{1, 2}));
    EXPECT_EQ(sky.branches.at(0).root, 0u);
    EXPECT_EQ(sky.branches.at(1).root, 3u);
    // The first spoke points up, and its stars go outwards.
    EXPECT_LT(sky.stars[2].place.y, sky.stars[1].place.y);
    EXPECT_LT(sky.stars[1].place.y, sky.stars[0].place.y);
    EXPECT_NEAR(sky.stars[0].place.y, 0.5 - 0.21, 0.01);
}

TEST(Constellation, IsEmptyWithoutACatalogue) {
    const OwnCatalogue catalogue("");
    EXPECT_THAT(constellation_of("Mage").stars, IsEmpty());
}

TEST(Constellation, AnArrowPrefersWhatIsAheadNearAndLinked) {
    struct Case {
        const char* what;
        Spot first, second; // seen from the cursor
        bool second_is_linked;
        std::size_t reached;
    };
    // Star 0 is the cursor, and reaching 0 means that it stays where it is. In the second case the
    // star at {0.1, 0.1} is nearer, about 0.14 against 0.3, yet loses because it lies 45 degrees
    // aside.
    for (const Case& c :
         {Case{"the nearer one", {0.3, 0}, {0.2, 0.01}, false, 2},
          Case{"the one ahead", {0.3, 0}, {0.1, 0.1}, false, 1}, Case{"the linked one", {0.2, 0}, {0.3, 0}, true, 2},
          Case{"the first of two equals", {0.25, 0.125}, {0.25, -0.125}, false, 1},
          Case{"neither behind nor far aside", {-0.1, 0}, {0.05, 0.3}, true, 0}}) {
        Constellation sky;
        for (const Spot place : {Spot{}, c.first, c.second}) sky.stars.push_back({.place = place});
        // The edge runs towards the cursor, so a link must count against its direction too.
        if (c.second_is_linked) sky.edges.push_back({2, 0});
        EXPECT_EQ(star_towards(sky, 0, RIGHT), c.reached) << c.what;
    }
}

TEST(Spokes, OneAlonePointsUpAndTheWarriorsAreTurnedApart) {
    for (const char* job : {"Warrior", "Cleric", "Mage", "Thief", "Archer", "Lancer", "Monk", ""}) {
        EXPECT_DOUBLE_EQ(spokes_for(constellation_mode(job), {"Only Line"}).at(0).angle, -PI / 2) << job;
    }
    const auto spokes = spokes_for(constellation_mode("Warrior"), {"Shield Line", "Shield/Swordsman Combo"});
    // The two lines start 0.4 apart and each is pushed 0.061 outwards, which makes the gap 0.522.
    EXPECT_NEAR(spokes.at(0).angle, -2.36 + 0.061, 1e-9);
    EXPECT_NEAR(spokes.at(1).angle, -2.76 - 0.061, 1e-9);
}

} // namespace
} // namespace qm
