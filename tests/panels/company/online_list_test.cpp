/*
 * Looks at the panel of players online: the order of its rows, how it refreshes itself, and
 * whether its texts keep clear of each other. Guest::written() gives each text with its place, so
 * order and overlap can be checked by coordinates. The first test has a server that answers; the
 * second shuts it out and invents the players by packets.
 */
#include <gmock/gmock.h>

#include "model/map_title.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::SizeIs;

TEST(OnlineList, NamesThoseOnTheOwnMapFirstAndKeepsItselfFresh) {
    Playground ground;
    Guest& zoe = ground.join("Zoe");
    ground.join(Playground::MASTER);
    ground.join("Abe").go_to("wendlemoorinn", {8, 8});
    // Takes away the requests made before the panel was opened, since sent() gives out only what
    // is new. Otherwise they would be counted below.
    zoe.sent("request_player_list");
    zoe.press(Key('o'));

    std::vector<int> rows;
    for (const char* text : {"Online (3)", "Master", "Zoe", "Abe"}) {
        const auto all = zoe.written();
        const auto found = std::find_if(all.begin(), all.end(), [&](const auto& one) {
            return one.text.starts_with(text) && one.place.y < 400; // the bar has her name too
        });
        ASSERT_NE(found, all.end()) << text;
        rows.push_back(found->place.y);
    }
    // Abe is first by name but on another map, so he must come after Master and Zoe.
    EXPECT_TRUE(std::is_sorted(rows.begin(), rows.end()));
    EXPECT_EQ(zoe.place_of("[GM]").value().y, rows[1]);
    // The smaller text of the map is set two pixels lower than the name in its row.
    EXPECT_EQ(zoe.place_of("Same Map").value().y, rows[1] + 2);
    EXPECT_EQ(zoe.place_of(map_title("wendlemoorinn")).value().y, rows[3] + 2);

    zoe.press(Key('r'));
    ground.pass(5100ms);
    // One request at opening, one by R and one by the panel itself within the 5.1 s.
    EXPECT_THAT(zoe.sent("request_player_list"), SizeIs(3));
    zoe.press(Key::escape);
    EXPECT_FALSE(zoe.shows("Online") || zoe.shows("LOGOUT"));
    ground.pass(6s);
    EXPECT_THAT(zoe.sent("request_player_list"), SizeIs(0));
}

TEST(OnlineList, ALongListEndsWithACountAndNothingOverlaps) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.delay = 1h; // the server knows none of these
    ann.press(Key('o'));
    for (int i = 0; i < 19; ++i) {
        const std::string id = "Wilhelmina_Wumpington" + std::to_string(i);
        // The rows are as full as they get: long names, levels of three digits, and number 1 is a
        // moderator in combat as well.
        const json::object data{{"player_id", id},
                                {"username", id},
                                {"level", 100 + i},
                                {"x", i},
                                {"y", 1},
                                {"is_mod", i == 1},
                                {"map", i % 2 ? "wendlemoor" : "caveroute2"}};
        ann.hears({{"type", "player_joined"}, {"player_id", id}, {"data", data}});
        ann.hears({{"type", "player_update"}, {"player_id", id}, {"data", {{"in_combat", i % 3 == 1}}}});
    }
    // Ann makes it twenty players, of whom eighteen get a row.
    EXPECT_TRUE(ann.shows("+ 2 more..."));
    ann.photograph("online_list");
    const auto all = ann.written();
    for (const auto& a : all) {
        for (const auto& b : all) {
            if (&a == &b || a.place.y > 560) continue;
            // Both places are first made smaller, as neighbouring rows may touch at their margins
            // without the letters meeting.
            EXPECT_TRUE(a.place.inset(2, 6).cut(b.place.inset(2, 6)).empty()) << a.text << " and " << b.text;
        }
    }
}

} // namespace
} // namespace qm
