/*
 * Checks which map is shown when a winter version exists, is broken or is lacking, and what
 * becomes of a player whose own map can't be read. Each test writes its maps into a SmallTown and
 * then loads them, either directly through MapState and MapShelf or by letting the player enter a
 * World. The size of a map or an animated tile tells which version is shown, while id and packets
 * must carry the plain name.
 */
#include "world/map_state.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

TEST(MapState, ShowsTheWinterWhereThereIsOne) {
    SmallTown town;
    town.write("maps/town_winter.json", map_text("town", {"..", ".."}));
    // A single brace is no complete JSON, so this file is there but can't be read.
    town.write("maps/inn_winter.json", "{");
    // Names the inn with a capital letter and must still be matched with it: nature is dry there,
    // and not in town.
    town.write("cloud_excluded_maps.json", R"(["data/maps/Inn.json"])");
    MapShelf maps(town.assets);
    MapState map(maps);

    map.load(MapId("town"), true);
    EXPECT_EQ(map.document().width(), 2);
    // The winter map is shown, as its width of 2 tells, but the name for the server stays that of
    // the plain map.
    EXPECT_EQ(map.id().wire_path(), "data/maps/town.json");
    EXPECT_FALSE(map.nature().dry);
    map.load(MapId("inn"), true); // its winter is broken
    // The plain inn is 8 wide; it takes the place of its broken winter instead of an error.
    EXPECT_EQ(map.document().width(), 8);
    EXPECT_TRUE(map.nature().dry);

    const std::uint64_t inn = map.picture().id();
    // The plain map is broken here, so there is nothing to fall back on. The state must stay as it
    // was: the inn, with the same picture.
    EXPECT_THROW(map.load(MapId("broken"), true), MapError);
    EXPECT_EQ(map.id(), MapId("inn"));
    EXPECT_EQ(map.picture().id(), inn);

    map.load(MapId("town"), false);
    EXPECT_EQ(map.document().width(), 20);
    map.load(MapId("inn"), false);
    // The inn shown in place of its winter was the plain one, so asking for the plain one later
    // gives the same picture.
    EXPECT_EQ(map.picture().id(), inn) << "is read again";
}

TEST(MapState, WhoseMapIsGoneWakesUpInTheStartingTown) {
    for (const char* lost : {"nowhere", "broken"}) {
        SmallTown town;
        town.write("maps/wendlemoor.json", map_text("town", std::vector<std::string>(9, std::string(20, '.'))));
        std::string log;
        set_log_sink([&](std::string_view line) { log += line; });
        town.enter(lost, {70, 70});
        // The sink refers to log, which ends with this round of the loop, so it must be taken away
        // before.
        set_log_sink({});
        // The old place, (70, 70), would lie outside a map of 20 by 9, so he gets a new one along
        // with the map.
        EXPECT_EQ(place_of(*town.me), (Place{MapId("wendlemoor"), {12, 6}})) << lost;
        EXPECT_EQ(town.world->map().id(), MapId("wendlemoor"));
        EXPECT_NE(log.find("Ann wakes up in wendlemoor"), std::string::npos) << log;
        const json::object told = town.packets("player_update").back().at("data").as_object();
        EXPECT_EQ(text_or(told, "map", ""), "data/maps/wendlemoor.json") << "the server must know";
        town.pass(400ms, Direction::right);
        // Two tiles in 400 ms: he can walk on the map that he was put on.
        EXPECT_EQ(town.me->x, 14);
    }
}

TEST(MapState, ShowsTheTilesThatThereAre) {
    SmallTown town;
    MapShelf maps(town.assets);
    const auto tile = [&](const char* cell, std::int64_t now_ms) {
        town.write("maps/cell.json",
                   fmt::format(R"({{"width": 1, "height": 1, "tile_size": 48, "ground": [[{}]]}})", cell));
        // A shelf keeps what it has read, so the new content of the same file needs a new one.
        MapShelf fresh(town.assets);
        const MapPicturePtr map = fresh.get(MapId("cell"), false);
        const Image picture = map->tile(map->document().tile(PictureLayer::ground, 0, 0), now_ms);
        // A cell without a picture gives 0 and 0, so the width tells it from a dark tile.
        return picture ? std::pair(picture.width(), to_rgba(picture.at(0, 0)).r) : std::pair(0, std::uint8_t(0));
    };
    // The four tiles have 60, 40, 50 and 90 red.
    struct Case {
        const char* cell;
        std::int64_t now_ms;
        int width, red;
    };
    // The sheet has four tiles, so 3 is the last index that shows something. Nine frames from tile
    // 1 on would run past its end: at 100 ms tile 2 shows with 50 red, and at 800 ms, eight steps
    // on, tile 3 with 90. The width of 48 comes from the tile_size of the map. Whatever isn't a
    // tile gives no picture and no error.
    for (const Case& c : {
             Case{R"({"tileset": "tiles.png", "index": 3})", 0, 48, 90},
             Case{R"({"tileset": "tiles.png", "index": 4})", 0, 0, 0},
             Case{R"({"tileset": "tiles.png", "index": 99999})", 0, 0, 0},
             Case{R"({"tileset": "tiles.png", "index": -1})", 0, 0, 0},
             Case{R"({"tileset": "tiles.png", "index": 1, "anim": {"ms": 100, "frames": 9}})", 100, 48, 50},
             Case{R"({"tileset": "tiles.png", "index": 1, "anim": {"ms": 100, "frames": 9}})", 800, 48, 90},
             Case{R"({"tileset": "../maps/town.json", "index": 0})", 0, 0, 0},
             Case{R"({"tileset": "missing.png", "index": 0})", 0, 0, 0},
             Case{"7", 0, 0, 0},
         }) {
        const auto [width, red] = tile(c.cell, c.now_ms);
        EXPECT_EQ(width, c.width) << c.cell;
        EXPECT_EQ(red, c.red) << c.cell << " at " << c.now_ms;
    }
}

TEST(MapState, FollowsTheSeasonUnderItsPlainName) {
    SmallTown town;
    // As large as the plain town but all water, so one animated tile tells the seasons apart and
    // the player's place fits both.
    town.write("maps/town_winter.json", map_text("town", std::vector<std::string>(9, std::string(20, '~'))));
    World& world = town.enter("town", {2, 1});
    const auto water = [&] { return world.map().document().tile(PictureLayer::ground, 2, 1).animation != 0; };
    EXPECT_TRUE(water()) << "a server begins in winter";
    EXPECT_EQ(town.packets("prof_cooldown_req").back().at("map").as_string(), "data/maps/town.json");
    // Hearing of another season changes the map at once, without entering anew.
    town.hear(R"({"type": "weather_state", "season": "summer", "mode": "none"})");
    EXPECT_FALSE(water());
    town.hear(R"({"type": "weather_state", "season": "winter", "mode": "snow"})");
    EXPECT_TRUE(water());
    // Name and place have outlasted both changes.
    EXPECT_EQ(place_of(*town.me), (Place{MapId("town"), {2, 1}}));
}

} // namespace
