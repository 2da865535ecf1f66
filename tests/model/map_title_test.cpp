#include "model/map_title.h"

#include <gtest/gtest.h>

namespace {

using namespace qm;

TEST(MapTitle, NamesMapsForPeople) {
    for (const auto& [map, title] : {
             std::pair{"data/maps/route2.json", "Wendlemoor Route 2"},
             {"Route2", "Route2"},
             {"wendlemoor_winter", "Wendlemoor Winter"},
             {"route1a", "Route1A"},
             {"potion", "Wendlemoor Potions"},
             {"", "Unknown"},
         }) {
        EXPECT_EQ(map_title(map), title) << map;
    }
}

TEST(MapTitle, SaysHowToGetThere) {
    EXPECT_EQ(map_directions("route1"), "Wendlemoor Route 1, past the east gate");
    EXPECT_EQ(map_directions("potion"), "Wendlemoor Potions");
    EXPECT_EQ(map_directions("moor"), "Moor");
}

TEST(MapTitle, FindsAMapUnderAllItsNames) {
    struct Case {
        const char *one, *other;
        bool same;
    };
    for (const Case& c : {
             Case{"Firefly Forest", "forest", true},
             Case{"maps/Forest.json", "firefly_forest", true},
             Case{"route1", "data\\maps\\route1.json", true},
             Case{"Wendlamoor Potions", "potion", true},
             Case{"wendlemoor winter", "wendlemoor_winter", true},
             Case{"wendlemoor", "wendlemoor_winter", false},
             Case{"", "", false},
         }) {
        EXPECT_EQ(same_map(c.one, c.other), c.same) << c.one;
        EXPECT_EQ(same_map(c.other, c.one), c.same) << c.one;
    }
}

} // namespace
