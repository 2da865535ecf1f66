/*
 * Checks that townspeople block the way, say their lines in turn and walk as npc_state packets
 * tell them. A packet moves a townsman only if its rev is newer; a neighbouring tile is walked to,
 * a far one or another map is taken at once.
 */
#include "world/townspeople.h"

#include <gtest/gtest.h>

#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

TEST(Townspeople, StandSpeakAndWalk) {
    SmallTown town;
    World& world = town.enter("town", {11, 2});
    ASSERT_EQ(world.people().all().size(), 2u) << "the unreadable one is left out";

    town.pass(500ms, Direction::right);
    EXPECT_EQ(tile_of(*town.me), (Tile{11, 2})) << "through somebody who stands";
    for (const char* line : {"Work?", "No?", "Work?"}) EXPECT_EQ(std::get<SpokenLine>(world.interact()).text, line);
    EXPECT_EQ(world.people().all()[0].facing, Direction::left) << "looks at whom he speaks to";

    const Townsman& tam = world.people().all()[1];
    const auto move_tam = [&](int x, int rev, const char* map) {
        town.hear(fmt::format(R"({{"type":"npc_state","npc":{{"id":"Tam","rev":{},"map_id":"{}","x":{},"y":7,)"
                              R"("direction":2,"hidden":false}}}})",
                              rev, map, x));
    };
    move_tam(4, 2, "town");
    town.pass(200ms);
    // The tile changes on arrival; until then the offset grows, here to 16 of 32 pixels after 200
    // ms.
    EXPECT_EQ(tam.place.tile.x, 3) << "still stands where he comes from";
    EXPECT_NEAR(tam.offset(32).x, 16, 2);
    town.pass(300ms);
    EXPECT_EQ(tam.place.tile.x, 4);
    EXPECT_EQ(tam.offset(32).x, 0);
    move_tam(5, 3, "town");
    town.pass(200ms);
    move_tam(5, 3, "town"); // told twice
    EXPECT_NEAR(tam.offset(32).x, 16, 2);
    move_tam(6, 4, "town"); // before he has arrived
    // He was drawn at 4.5 and is now at 5.5, a whole tile in 200 ms, so he has caught up.
    town.pass(200ms);
    EXPECT_EQ(tam.place.tile.x, 5);
    EXPECT_NEAR(tam.offset(32).x, 16, 2);
    move_tam(9, 5, "town"); // too far to be a step
    EXPECT_EQ(tam.place.tile.x, 9);
    move_tam(3, 1, "town"); // old news
    EXPECT_EQ(tam.place.tile.x, 9);
    move_tam(3, 6, "inn");
    EXPECT_EQ(tam.place.map, MapId("inn"));
}

} // namespace
