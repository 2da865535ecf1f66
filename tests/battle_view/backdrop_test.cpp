/*
 * Checks which backdrop is chosen for a map by painting pictures of different widths into a
 * temporary data folder and asking for the width of the one found. Each test first lays out
 * pictures, table and map files, then goes through its maps. The files stay in the folder during a
 * test, so a later question sees all that was written before it.
 */
#include "battle_view/backdrop.h"

#include <gtest/gtest.h>

#include "base/assets.h"
#include "base/temp_folder.h"

namespace qm::battle_view {
namespace {

// Each picture is known by its width.
class Scenes : public testing::Test {
protected:
    void paint(const std::string& path, int width) {
        folder.write("data/" + path, encode_png(Image(Pixels({width, 1}))));
    }
    int found_for(std::string_view map, bool winter = false) {
        // The assets are opened anew for each question, so files written since the last one are
        // seen. A width of 0 means that there was no picture at all.
        const Assets assets(folder / "data");
        return Backdrops(assets).of(MapId(map), winter).width();
    }
    test::TempFolder folder;
};

TEST_F(Scenes, AreFoundByNameThenTableThenThemeThenDefault) {
    EXPECT_EQ(found_for("anywhere"), 0);
    paint("scenes/default.png", 1);
    paint("scene/forest.png", 2);
    paint("scene/snow.png", 3);
    paint("scene/cave.png", 4);
    paint("scene/own.png", 5);
    paint("elsewhere/far.png", 6);
    paint("../secret.png", 7);
    folder.write("data/scene/torn.png", "no picture");
    folder.write("data/map_backgrounds.json", R"({"own": "cave", "Named": "snow", "path": "data/elsewhere/far",
        "list": ["missing", "torn", 7, "cave.png", "snow"], "sly": ["data/../secret", "../../secret.png"]})");
    // The list passes over a missing picture, a torn one and a number, and takes the cave with
    // width 4. Both sly paths lead out of the data folder and end at the default. In snowy_forest
    // two themes match, and the forest wins.
    for (const auto& [map, width] : {std::pair{"own", 5},
                                     {"named", 3},
                                     {"path", 6},
                                     {"list", 4},
                                     {"sly", 1},
                                     {"snowy_forest", 2},
                                     {"determine", 4},
                                     {"anywhere", 1}}) {
        EXPECT_EQ(found_for(map), width) << map;
    }
    folder.write("data/map_backgrounds.json", "{ no JSON");
    EXPECT_EQ(found_for("woods"), 2);
}

TEST_F(Scenes, AreThoseOfTheMapAsItIsShownInWinter) {
    paint("scene/default.png", 1);
    paint("scene/forest.png", 2);
    paint("scene/snow.png", 3);
    paint("scene/own_winter.png", 4);
    paint("scene/cave_winter.png", 5);
    folder.write(
        "data/map_backgrounds.json",
        R"({"own": "forest", "named": "forest", "named_winter": "snow", "plain": "forest", "cave": "forest"})");
    // Only a map file of this name gives a map its winter. The cave has a winter picture but no
    // such file, so it keeps width 2.
    for (const char* map : {"own", "named", "plain", "anywhere"}) {
        folder.write("data/maps/" + std::string(map) + "_winter.json", "{}");
    }
    struct Case {
        const char* map;
        int in_summer, in_winter;
    };
    for (const auto& [map, in_summer, in_winter] : {Case{"own", 2, 4},
                                                    {"named", 2, 3},
                                                    {"plain", 2, 2},
                                                    {"anywhere", 1, 1},
                                                    {"cave", 2, 2}}) { // it has no winter version
        EXPECT_EQ(found_for(map), in_summer) << map;
        EXPECT_EQ(found_for(map, true), in_winter) << map;
    }
}

} // namespace
} // namespace qm::battle_view
