// Damages the finished world in one place at a time, and looks whether somebody notices.
#include "check/check.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "base/json.h"
#include "contents.h"
#include "paint/canvas.h"
#include "town/tiles.h"

namespace {

using output::Files;
using qm::json::object;
using qm::json::value;

constexpr int COBBLES = town::tile(town::Art::COBBLES);

const Files& world() {
    static const Files files(QM_CONTENT_DATA);
    return files;
}

void change(Files& data, std::string_view file, const std::function<void(value&)>& act) {
    value table = qm::parse_json(*data.find(file));
    act(table);
    data.replace(file, qm::write_json(table));
}

struct Cell {
    std::string_view map, layer;
    std::size_t x, y;
};

void set(Files& data, const Cell& cell, const value& content) {
    change(data, "maps/" + std::string(cell.map) + ".json", [&](value& map) {
        qm::json::array& row = map.at(cell.layer).at(cell.y).as_array();
        if (row.size() <= cell.x) row.resize(cell.x + 1, 0);
        row[cell.x] = content;
    });
}

object& person(value& people, std::string_view name) {
    for (value& one : people.as_array())
        if (std::string_view(one.at("name").as_string()) == name) return one.as_object();
    throw std::out_of_range(std::string(name));
}

void replace_in_maps(Files& data, std::string_view word, std::string_view instead) {
    const auto files = data.all();
    for (const auto& [name, text] : files) {
        if (!name.starts_with("maps/")) continue;
        std::string changed = text;
        for (std::size_t at; (at = changed.find(word)) != changed.npos;) changed.replace(at, word.size(), instead);
        data.replace(name, changed);
    }
}

struct Damage {
    std::string_view what;
    std::function<void(Files&)> act;
    std::string_view told; // a part of the sentence
};

const Damage DAMAGES[] = {
    {"a pad without its way back",
     [](Files& data) {
         set(data, {"potion", "teleport", 10, 11}, 0);
     },
     "wendlemoor (31, 9) has the pad wendlemoor_potion, and no way back from potion (10, 11)"},
    {"a link to the wrong tile",
     [](Files& data) {
         change(data, "teleport_links.json", [](value& links) {
             links.at("route1_wendlemoor_2").at("target").at("position") = {63, 21};
         });
     },
     "no way back from wendlemoor (63, 21)"},
    {"a wall where people arrive",
     [](Files& data) {
         set(data, {"cave1", "collision", 24, 34}, 1);
     },
     "arrives at cave1 (24, 34), which is not free"},
    {"a keeper behind a closed counter",
     [](Files& data) {
         for (std::size_t x = 1; x < 19; ++x) set(data, {"potion", "collision", x, 5}, 1);
     },
     "Yva at potion (10, 4) can't be reached"},
    {"a warden whom no prisoner can face",
     [](Files& data) {
         change(data, "npcs.json", [](value& people) { person(people, "Gorm")["x"] = 10; });
         set(data, {"jail", "collision", 6, 6}, 1);
     },
     "Gorm at jail (10, 6) can't be reached"},
    {"a street that ends at an unseen wall",
     [](Files& data) {
         set(data, {"wendlemoor", "collision", 0, 21}, 0);
     },
     "wendlemoor (0, 21) lies at the edge of the map and is no way out"},
    {"a corner that the game's bar covers",
     [](Files& data) {
         set(data, {"potion", "collision", 9, 11}, 0);
         set(data, {"potion", "collision", 9, 12}, 0);
     },
     "potion (9, 12) lies under the game's bar"},
    {"a wood in which one is lost",
     [](Files& data) {
         for (std::size_t y = 20; y < 23; ++y)
             for (std::size_t x = 12; x < 16; ++x)
                 set(data, {"wendlemoor", "object5", x, y}, object{{"tileset", "tileset.png"}, {"index", COBBLES}});
     },
     "hides whoever stands there; such tiles: 8"},
    {"a place behind a mill's sails",
     [](Files& data) {
         for (std::size_t y = 6; y < 10; ++y) set(data, {"route1", "collision", 15, y}, 0);
     },
     "route1 (15, 9) hides whoever stands there; such tiles: 4"},
    {"a corner that the minimap covers",
     [](Files& data) {
         set(data, {"wendlemoor", "collision", 5, 5}, 0);
     },
     "wendlemoor (5, 5) lies under the minimap; such tiles: 1"},
    {"a shop that sells an unknown item",
     [](Files& data) {
         change(data, "npcs.json",
                [](value& people) { person(people, "Corl").at("inventory").as_array().emplace_back("Glass Hammer"); });
     },
     "Corl in wm_blacksmith sells an unknown Glass Hammer"},
    {"a service offered on a walk",
     [](Files& data) {
         change(data, "npcs.json", [](value& people) { person(people, "Hesta")["stationary"] = false; });
     },
     "Hesta offers a service"},
    {"a monster of a quest that lives nowhere",
     [](Files& data) {
         change(data, "map_monsters.json", [](value& maps) { maps.at("forest").at("monsters") = {"Orc", "Treant"}; });
     },
     "a quest asks for Fae, which lives nowhere"},
    {"loot that nobody buys",
     [](Files& data) {
         change(data, "monsters.json",
                [](value& monsters) { monsters.at("Slime").at("drops").at(0).at("item").at("price") = 999; });
     },
     "Slime drops a Wax unlike that of the catalogue"},
    {"a material without a source", [](Files& data) { replace_in_maps(data, "Tin Ore", "Copper Ore"); },
     "needs Tin Ore"},
    {"a shop whose wares are worth more once they are put together",
     [](Files& data) {
         change(data, "npcs.json", [](value& people) {
             for (const char* ware : {"Iron Ingot", "Iron Plate", "Hardwood Plank"})
                 person(people, "Corl").at("inventory").as_array().emplace_back(ware);
         });
     },
     "whoever buys the materials of Iron Longsword and sells it makes gold from nothing"},
    {"nodes that rest after every failure",
     [](Files& data) { replace_in_maps(data, R"("fail_cd_ms":0)", R"("fail_cd_ms":60000)"); },
     "gives Copper Ore only after a long wait"},
    {"a world without ore", [](Files& data) { replace_in_maps(data, R"("skill":"Mining")", R"("skill":"Fishing")"); },
     "nobody can begin with Mining"},
    {"a sheet of the wrong size",
     [](Files& data) { data.replace("npcs/smith.png", paint::png(paint::Canvas(256, 192))); },
     "npcs/smith.png has 256 x 192 pixels instead of 256 x 256"},
    {"a hopping figure",
     [](Files& data) {
         paint::Canvas sheet = paint::read_png(*data.find("monsters/bat.png"));
         sheet.rect(64, 32, 64, 32, paint::CLEAR);
         data.replace("monsters/bat.png", paint::png(sheet));
     },
     "monsters/bat.png: the feet of row 0, column 1"},
    {"hair that vanishes in the battle stance",
     [](Files& data) {
         paint::Canvas sheet = paint::read_png(*data.find("tiles/player/hair/Female_Hair1.png"));
         sheet.rect(192, 256, 64, 64, paint::CLEAR);
         data.replace("tiles/player/hair/Female_Hair1.png", paint::png(sheet));
     },
     "Female_Hair1.png: row 4, column 3 is empty"},
    {"a tile beyond its tileset",
     [](Files& data) {
         set(data, {"route1", "object1", 5, 6}, object{{"tileset", "tileset.png"}, {"index", 640}});
     },
     "route1 (5, 6) shows a tile with the index 640, but tileset.png has only 640 cells"},
    {"an animation that runs off its tileset",
     [](Files& data) {
         set(data, {"route1", "object1", 5, 6},
             object{{"tileset", "tileset.png"}, {"index", 638}, {"anim", object{{"ms", 200}, {"frames", 4}}}});
     },
     "route1 (5, 6) shows a tile with the index 641"},
    {"a wall that stands only in winter",
     [](Files& data) {
         set(data, {"route2_winter", "collision", 30, 20}, 1);
     },
     "route2_winter (30, 20) has \"wall"},
    {"an ability without an effect", [](Files& data) { data.remove("effects/ember_dart.png"); },
     "the ability Ember Dart has no effect to show"},
    {"a missing tune", [](Files& data) { data.remove("sounds/battle_bgm.ogg"); }, "battle_bgm"},
    {"a tune for no map", [](Files& data) { data.replace("sounds/map_swamp_bgm.ogg", ""); },
     "nobody ever sees or hears sounds/map_swamp_bgm.ogg"},
    {"an effect of nothing", [](Files& data) { data.replace("effects/hiccup.png", *data.find("effects/heal.png")); },
     "nobody ever sees or hears effects/hiccup.png"},
    {"a broken table", [](Files& data) { data.replace("monsters.json", "{"); }, "monsters.json can't be read"},
};

TEST(Check, FindsNothingToMendInTheFinishedWorld) { EXPECT_THAT(check::mistakes(world()), testing::IsEmpty()); }

TEST(Check, NoticesEachDamageAndNamesThePlace) {
    for (const Damage& damage : DAMAGES) {
        Files data(QM_CONTENT_DATA);
        damage.act(data);
        EXPECT_THAT(check::mistakes(data), testing::Contains(testing::HasSubstr(std::string(damage.told))))
            << damage.what;
    }
}

// The folder was filled by all groups at once; here they work one after the other.
TEST(Contents, GivesTheSameBytesInWhateverOrderTheGroupsWork) {
    for (const output::Group& group : contents()) {
        if (group.folder == "sound") continue; // takes longer than all others together
        Files alone;
        group.make(output::Place(alone));
        for (const auto& [name, bytes] : alone.all()) {
            const std::string* written = world().find(name);
            EXPECT_TRUE(written && *written == bytes) << name;
        }
    }
}

} // namespace
