/*
 * Takes a player through pads from one map to another and checks what the move does to him, to the
 * crowd and to the server's news. exit_tile() is tried alone on small drawn maps; the other tests
 * let SmallTown run a World by its own clock. There pass() moves time on with or without a held
 * key, hear() plays the server, and packets() gives back what the client sent. A pad works when
 * somebody steps onto it, so the tests start beside it.
 */
#include "world/teleports.h"

#include <gtest/gtest.h>

#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

// The cases give the order in which the tiles around a pad are tried: ahead, to the sides, back,
// and at last the pad itself. In the second case both sides are free and (2,1) wins over (0,1). In
// the third a pad lies on (2,1), so (0,1) is taken.
TEST(Teleports, ExitOnAFreeTileBesideThePad) {
    const auto map = [](const std::vector<std::string>& rows) { return MapDocument(map_text("map", rows)); };
    struct Case {
        const char* what;
        std::vector<std::string> rows;
        Tile pad;
        Direction way;
        Tile exit;
    };
    for (const Case& c : {
             Case{"straight on", {"...", ".1.", "..."}, {1, 1}, Direction::down, {1, 2}},
             Case{"a wall ahead: to the side", {"...", ".1.", ".#."}, {1, 1}, Direction::down, {2, 1}},
             Case{"pads are no exit", {"...", ".12", ".#."}, {1, 1}, Direction::down, {0, 1}},
             Case{"only back", {"...", "#1#", "###"}, {1, 1}, Direction::down, {1, 0}},
             Case{"nowhere: ahead, but on the map", {"##", "#1"}, {1, 1}, Direction::right, {1, 1}},
         }) {
        EXPECT_EQ(exit_tile(map(c.rows), c.pad, c.way), c.exit) << c.what;
    }
}

TEST(Teleports, ThroughTheDoorAndBack) {
    SmallTown town;
    World& world = town.enter("town", {8, 2});
    town.pass(500ms, Direction::down);
    EXPECT_EQ(tile_of(*town.me), (Tile{8, 2})) << "through a closed door";

    // The key had already turned him towards the door, so interact() finds it in front of him.
    EXPECT_TRUE(std::get<TouchedDoor>(world.interact()).open);
    EXPECT_TRUE(bool_or(town.packets("door_state").back(), "open", false));
    town.pass(700ms, Direction::down);
    // He came out of the inn's pad, which has a wall below it.
    EXPECT_EQ(world.map().id(), MapId("inn"));
    EXPECT_EQ(place_of(*town.me), (Place{MapId("inn"), {4, 2}}));
    json::object told = town.packets("player_update").back();
    EXPECT_EQ(told.at("data").as_object().at("map").as_string(), "data/maps/inn.json");
    EXPECT_TRUE(bool_or(told.at("data").as_object(), "allow_position_update", false));

    town.pass(100ms, Direction::up);
    EXPECT_EQ(tile_of(*town.me), (Tile{4, 2})) << "runs on by accident";
    town.pass(300ms);
    town.pass(600ms, Direction::down);
    EXPECT_EQ(world.map().id(), MapId("town"));
    // The count is still that of the opening: the closing sends no door_state of its own.
    EXPECT_EQ(town.packets("door_state").size(), 1u) << "the door that he opened closes behind him";
}

TEST(Teleports, WhoeverStoodOutsideStaysThere) {
    SmallTown town;
    World& world = town.enter("town", {8, 2});
    const PlayerPtr ben = town.add_player("Ben", "town", {9, 2});
    town.net.roster().add(ben);
    // Set by hand, since no key has turned him towards the door yet.
    town.me->direction = Direction::down;
    world.interact();
    // Half of the usual 320 ms step, so both level-ups are under way before the map changes.
    town.pass(160ms, Direction::down);
    world.levelled_up(ben, 2, tile_of(*ben));
    world.levelled_up(town.me, 2, tile_of(*town.me));
    while (world.map().id() == MapId("town")) town.pass(16ms, Direction::down);
    // In the very frame in which the map changes.
    EXPECT_NE(world.crowd().find("Ann"), nullptr);
    EXPECT_EQ(world.crowd().find("Ben"), nullptr);
    ASSERT_EQ(world.overheads().level_ups().size(), 1u);
    EXPECT_EQ(world.overheads().level_ups()[0].player_id, "Ann");
}

TEST(Teleports, WhoeverIsInsideAppearsWhereHeIs) {
    SmallTown town;
    World& world = town.enter("town", {8, 2});
    // In the roster, but with a place that may be out of date, so he stays unseen until the list
    // below names his tile.
    town.net.roster().add(town.add_player("Ben", "inn", {1, 1})); // as he was last heard of
    town.me->direction = Direction::down;
    world.interact();
    while (world.map().id() == MapId("town")) town.pass(16ms, Direction::down);
    EXPECT_EQ(world.crowd().find("Ben"), nullptr);
    town.pass(100ms);
    EXPECT_EQ(world.crowd().find("Ben"), nullptr);

    town.hear(R"({"type": "player_list", "players": [{"player_id": "Ben", "data": {"map": "inn", "x": 6, "y": 2}}]})");
    town.pass(16ms);
    ASSERT_NE(world.crowd().find("Ben"), nullptr);
    EXPECT_EQ(tile_of(*world.crowd().find("Ben")->player), (Tile{6, 2}));
    // From (1,1) to (6,2) he is put down at once instead of walking there.
    EXPECT_FALSE(world.crowd().find("Ben")->walker.is_walking());
}

TEST(Teleports, AMapThatCannotBeLoadedChangesNothing) {
    SmallTown town;
    town.write("teleport_links.json", R"({"town1": {"target": {"map": "broken", "position": [1, 1]}}})");
    World& world = town.enter("town", {8, 4});
    // The same id later on shows that the picture was not made anew either.
    const std::uint64_t before = world.map().picture().id();
    town.pass(16ms);
    // The epoch grows with each call, so that no refusal can be put down to an old number.
    const auto teleport = [&](const char* map, int epoch) {
        town.hear(fmt::format(R"({{"type":"teleport","player_id":"Ann","map":"{}","x":2,"y":2,"map_epoch":{}}})", map,
                              epoch));
    };
    teleport("broken", 2);
    teleport("nowhere", 3);
    teleport("../../secret", 4);
    EXPECT_EQ(world.map().picture().id(), before);
    EXPECT_EQ(place_of(*town.me), (Place{MapId("town"), {8, 4}}));

    town.me->x = 7;
    town.pass(100ms, Direction::right); // onto the pad that leads to the broken map
    town.pass(300ms);
    EXPECT_EQ(world.map().picture().id(), before);
    // The step itself counts: he is left standing on the pad.
    EXPECT_EQ(place_of(*town.me), (Place{MapId("town"), {8, 4}}));

    // The failures before must not keep a good teleport from working.
    teleport("inn", 5);
    EXPECT_EQ(world.map().id(), MapId("inn"));
    EXPECT_EQ(place_of(*town.me), (Place{MapId("inn"), {2, 2}}));
}

} // namespace
