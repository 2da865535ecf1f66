#include "model/map_document.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/mutations.h"
#include "model/map_id.h"

namespace qm {
namespace {

using Layer = PictureLayer;

constexpr const char* VILLAGE =
    R"({"width":4,"height":"3","layer_meta":{"object1":{"billboard":true,"billboard_scale":2}},
 "ground":[[{"tileset":"tileset.png","index":1},{"tileset":"tileset.png","index":32,"anim":{"ms":250,"frames":4}},5],
           [{"tileset":"tileset.png","index":7,"anim":{"frames":[9,8,"x",7]}},0,0,0,{"tileset":"beyond.png","index":1}]],
 "object1":[[0,{"tileset":"trees.png","index":300},{"tileset":"trees.png"},{"index":4}]],
 "shadow":[[true,{"alpha":90},{"alpha":999}]],
 "collision":[[0,0,1,true],"no row",[0,{"wall":1}]],
 "encounter":[[0],[0,0,1,1]],
 "teleport":[[0],[{"id":"inn_out"},{"name":"no id"}]],
 "boss":[[{"id":"Dragon"},"Troll",{"boss":"Orc"},7]],
 "light":[[0,0,0,{"radius":3,"color":[1,2,3]}]],
 "interactive":[[0,{"type":"Door","sprites":{"closed":{"tileset":"tileset.png","index":301}}},
                 {"type":"door","open":true,"sprites":{"closed":{"tileset":"unused.png","index":1}}}],
                [{"tileset":"tileset.png","index":316}, 0, {"type":"sign"}],
                [0,{"skill":"Mining","item":"Copper Ore","xp":18,"level_req":5,"respawn_ms":900,
                    "sprites":{"closed":{"tileset":"tileset.png","index":400}}}]]})";

TEST(MapDocument, ReadsEveryKindOfCell) {
    const MapDocument map(VILLAGE);
    EXPECT_EQ(map.width(), 4);
    EXPECT_EQ(map.height(), 3);
    EXPECT_EQ(map.tile_size(), 32);

    EXPECT_EQ(map.tile(Layer::ground, 0, 0).index, 1);
    EXPECT_EQ(map.tileset_of(map.tile(Layer::object1, 1, 0)), "trees.png");
    EXPECT_THAT(map.tilesets(), testing::ElementsAre("tileset.png", "trees.png"));
    for (const auto& [layer, x, y] : {std::tuple(Layer::ground, 2, 0),
                                      {Layer::ground, 0, 2},
                                      {Layer::ground, 4, 1},
                                      {Layer::object1, 2, 0},
                                      {Layer::object1, 3, 0},
                                      {Layer::object8, 0, 0},
                                      {Layer::ground, -1, 0}}) {
        EXPECT_FALSE(map.tile(layer, x, y)) << x << ' ' << y;
    }
    EXPECT_TRUE(map.billboard(Layer::object1).upright);
    EXPECT_FALSE(map.billboard(Layer::object2).upright);

    EXPECT_THAT((std::vector{map.shadow(0, 0), map.shadow(1, 0), map.shadow(2, 0), map.shadow(3, 0)}),
                testing::ElementsAre(110, 90, 240, 0));
    EXPECT_TRUE(map.collision(3, 0) && map.collision(1, 2));
    EXPECT_FALSE(map.collision(0, 0) || map.collision(0, 1) || map.collision(2, 1) || map.collision(4, 0));
    EXPECT_TRUE(map.encounter(2, 1));

    EXPECT_EQ(*map.teleports().at(0, 1), "inn_out");
    EXPECT_EQ(map.teleports().at(1, 1), nullptr);
    EXPECT_EQ(*map.bosses().at(1, 0), "Troll");
    EXPECT_EQ(*map.bosses().at(2, 0), "Orc");
    EXPECT_EQ(map.bosses().size(), 3u);
    const LightCell& light = *map.lights().at(3, 0);
    EXPECT_EQ(light.radius, 3);
    EXPECT_EQ(light.intensity, 200);
    EXPECT_EQ(light.color, (Rgb{1, 2, 3}));
}

TEST(MapDocument, ReadsDoorsAndNodes) {
    const MapDocument map(VILLAGE);
    const DoorCell* closed = map.interactive().at(1, 0)->door();
    ASSERT_NE(closed, nullptr);
    EXPECT_FALSE(closed->open);
    EXPECT_EQ(closed->closed.index, 301);
    const DoorCell* open = map.interactive().at(2, 0)->door();
    EXPECT_TRUE(open->open);
    EXPECT_FALSE(open->closed); // its tileset belongs to no cell of the map
    EXPECT_EQ(map.interactive().at(0, 1)->own.index, 316);

    const NodeCell* node = map.interactive().at(1, 2)->node();
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(node->skill, "mining");
    EXPECT_EQ(node->item, "Copper Ore");
    EXPECT_EQ(node->xp, 18);
    EXPECT_EQ(node->difficulty, std::nullopt);
    EXPECT_EQ(node->failure_ms, 900);
    EXPECT_EQ(node->levels->lowest, 5);
    EXPECT_EQ(node->levels->highest, 999);
    EXPECT_EQ(node->picture.index, 400);
}

TEST(MapDocument, PlaysAnimationsByTheClock) {
    const MapDocument map(VILLAGE);
    const TileRef water = map.tile(Layer::ground, 1, 0), flame = map.tile(Layer::ground, 0, 1);
    std::vector<std::int64_t> seen;
    for (const int now : {0, 249, 250, 999, 1000}) seen.push_back(map.frame(water, now));
    EXPECT_THAT(seen, testing::ElementsAre(32, 32, 33, 35, 32));
    seen.clear();
    for (const int now : {0, 200, 400, 600}) seen.push_back(map.frame(flame, now));
    EXPECT_THAT(seen, testing::ElementsAre(9, 8, 7, 9));
}

TEST(MapDocument, TakesItsSizeFromTheRowsWhereNumbersAreMissing) {
    struct Case {
        const char* text;
        int width, height;
    };
    for (const Case& c : {Case{R"({"width":4,"height":4,"ground":[[0,0,0,0,0],[0]]})", 4, 4},
                          Case{R"({"width":0,"height":0,"ground":[[0,0,0],[0]]})", 3, 2},
                          Case{R"({"width":[1],"height":5,"ground":[[0,0,0]]})", 3, 5},
                          Case{R"({"width":0,"height":[[1,2],[1],[1]],"ground":[[0]]})", 2, 3}}) {
        const MapDocument map(c.text);
        EXPECT_EQ(std::pair(map.width(), map.height()), std::pair(c.width, c.height)) << c.text;
    }
}

TEST(MapDocument, RefusesWhatIsNoMap) {
    for (const char* text :
         {"", "[]", "{", R"({"width":4})", R"({"width":"wide","height":4})", R"({"width":0,"height":0})",
          R"({"width":-4,"height":4})", R"({"width":2000000000,"height":1})",
          R"({"width":1500,"height":1500,"ground":[[{"tileset":"a","index":1}]]})",
          R"({"width":9007199254740992,"height":9007199254740992})", R"({"width":4,"height":4,"tile_size":0})"}) {
        EXPECT_THROW(MapDocument{text}, MapError) << text;
    }
}

TEST(MapDocument, SurvivesDamage) {
    test::Mutator damage(8102,
                         {"null", "-1", "9999999999", "1e300", "NaN", "[", "]", "{}", "\"\"", "true", ",", "0,0,0,"});
    int read = 0;
    for (std::int64_t round = test::fuzz_rounds(); round > 0; --round) {
        try {
            const MapDocument map(damage(VILLAGE));
            ++read;
            for (int y = -1; y <= std::min(map.height(), 8); ++y) {
                for (int x = -1; x <= std::min(map.width(), 8); ++x) {
                    for (std::size_t layer = 0; layer < PICTURE_LAYERS; ++layer) {
                        const TileRef tile = map.tile(static_cast<Layer>(layer), x, y);
                        EXPECT_EQ(map.tileset_of(tile).empty(), !tile);
                        map.frame(tile, 123'456'789);
                    }
                    EXPECT_FALSE(!map.contains(x, y) &&
                                 (map.collision(x, y) || map.encounter(x, y) || map.shadow(x, y) != 0));
                }
            }
            for (const auto& light : map.lights())
                EXPECT_TRUE(map.contains(light.x, light.y) && light.cell.radius >= 1);
        } catch (const MapError&) {
        }
    }
    EXPECT_GT(read, 0);
}

TEST(MapId, IsTheSameHoweverItIsWritten) {
    for (const char* spelling : {"forest", " Forest ", "Forest.JSON", "maps/forest.json", "data\\maps\\FOREST.json",
                                 "data/maps/data/maps/forest.json", "forest.v2.json", "../../forest"}) {
        EXPECT_EQ(MapId(spelling), MapId("forest")) << spelling;
    }
    EXPECT_EQ(MapId("Maps\\Forest.JSON").wire_path(), "data/maps/forest.json");
    EXPECT_EQ(MapId("forest").winter_variant().wire_path(), "data/maps/forest_winter.json");
    EXPECT_NE(MapId("forest"), MapId("forest_winter"));
    EXPECT_TRUE(MapId(" ").empty());
}

} // namespace
} // namespace qm
