// What others see and the server remembers of gathering.
#include "rules/gathering.h"
#include "server/table.h"

namespace qm {
namespace {

// Sends gathering packets from one of three seats and checks what the others receive and what the
// server still knows afterwards. Tests read the packets a seat has heard, or call asks, which
// requests a snapshot and returns one part of the latest answer, so that stored state is checked
// apart from what was passed on. Ends of cooldowns and locks follow the table's own clock, which
// the tests move by hand. The seats are made by the table, so it has to be declared before them.
// After table.start() players have to join again.
struct Gathering : testing::Test {
    static json::object asks(Seat& seat, std::string_view part = "cooldowns") {
        seat.says(json::object{{"type", "prof_cooldown_req"}});
        return seat.last("prof_cooldown_snapshot").at(part).as_object();
    }
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
};

TEST_F(Gathering, IsShownToTheOthersOnTheMap) {
    // Bob stays on Ann's map and Cid is elsewhere, so the two counts show which map a packet went
    // to.
    table.server->players.go_to_map(cid.record(), "cave", 1, 1);
    struct Case {
        std::string packet;
        std::size_t bob, cid;
    };
    const std::string endless(5000, 'x');
    // The map named in a packet counts for prof_spark, where "Cave.json" means the cave, but not
    // for prof_anim or prof_cooldown, which stay on Ann's map. A lock or cooldown without a key
    // reaches nobody, nor does a wrong type or an overlong text.
    for (const Case& c : {
             Case{R"("prof_anim","skill":"Mining","map":"cave")", 1, 0},
             Case{R"("prof_anim","duration":"long")", 0, 0},
             Case{R"("prof_anim","tool":")" + endless + '"', 0, 0},
             Case{R"("prof_spark","tx":1)", 1, 0},
             Case{R"("prof_spark","map":"Cave.json")", 0, 1},
             Case{R"("prof_fall","angle":1.5)", 1, 0},
             Case{R"("prof_fall","angle":"abc")", 0, 0},
             Case{R"("prof_lock","map":"cave","duration":500)", 0, 0},
             Case{R"("prof_lock","key":"a","until":"soon")", 0, 0},
             Case{R"("prof_cooldown","map":"cave","key":"a")", 1, 0},
             Case{R"("prof_cooldown","duration":500)", 0, 0},
             Case{R"("prof_cooldown","duration":500,"key":")" + endless.substr(0, 101) + '"', 0, 0},
         }) {
        SCOPED_TRACE(c.packet.substr(0, 60));
        for (Seat* seat : {&ann, &bob, &cid}) seat->clear();
        // Each fragment begins with the value of the type, so "prof_spark","tx":1 is sent as
        // {"type":"prof_spark","tx":1}.
        ann.writes(R"({"type":)" + c.packet + "}");
        // Whatever Ann hears has to be an error: her own packets are not echoed to her.
        EXPECT_EQ(ann.heard().size(), ann.heard("error").size());
        EXPECT_EQ(bob.heard().size(), c.bob);
        EXPECT_EQ(cid.heard().size(), c.cid);
    }
}

TEST_F(Gathering, NobodyEmptiesANodeFromAfar) {
    ann.record().stand_at(20, 20);
    for (const char* type : {"prof_cooldown", "prof_lock"}) {
        // A key is map:x:y. From 20,20 a node four steps off on both axes is within reach, one ten
        // steps off is not, and neither is one on another map, however near its numbers look.
        for (const auto& [key, reaches] : {std::pair{"wendlemoor:21:20", true},
                                           {"wendlemoor:16:24", true},
                                           {"wendlemoor:30:20", false},
                                           {"wendlemoor:20:3", false},
                                           {"cave:21:20", false}}) {
            bob.clear();
            ann.says({{"type", type}, {"key", key}, {"duration", 500}});
            EXPECT_EQ(bob.heard(type).size(), reaches ? 1U : 0U) << type << ' ' << key;
        }
    }
}

TEST_F(Gathering, OnlyWhatOneGathersIsEmptyAndNoLongerThanItsMapSays) {
    fs::create_directories(table.folder / "data/maps");
    // The row describes y 0: plain ground at x 0, a mining node that rests 90 seconds at x 1, and
    // at x 2 something with a skill but no respawn time, which can't be emptied.
    write_atomically(
        table.folder / "data/maps/wendlemoor.json",
        R"({"width": 9, "height": 9, "interactive": [[0, {"skill": "Mining", "respawn_ms": 90000}, {"skill": "Smithing"}]]})");
    table.pass(5s); // the server sees the new map
    ann.record().stand_at(1, 1);
    // The hour she asks for is cut to the 1.5 minutes of the map. "oak" names no place, so it is
    // refused here, though tests that write no map file may use it.
    for (const auto& [key, minutes] : {std::pair{"wendlemoor:1:0", 1.5}, {"wendlemoor:2:0", 0.0}, {"oak", 0.0}}) {
        for (const char* type : {"prof_cooldown", "prof_lock"}) {
            bob.clear();
            ann.says({{"type", type}, {"key", key}, {"duration", 3'600'000}});
            EXPECT_EQ(bob.heard(type).size(), minutes > 0 ? 1U : 0U) << type << ' ' << key;
        }
        const json::object empty = asks(cid);
        // A key that is missing reads as now, so the same line covers refused nodes (now + 0) and
        // the emptied one (now + 90'000).
        EXPECT_EQ(int_or(empty, key, table.now.ms()), table.now.ms() + std::int64_t(minutes * 60'000)) << key;
    }
}

TEST_F(Gathering, CooldownsEndAndComeBackAfterARestartWithTheirOwner) {
    const std::int64_t start = table.now.ms();
    ann.says({{"type", "prof_cooldown"}, {"key", "oak"}, {"duration", 60'000}});
    EXPECT_EQ(bob.last("prof_cooldown").at("until"), start + 60'000);
    // An end can be given as a moment instead of a duration.
    ann.says({{"type", "prof_cooldown"}, {"key", "ore"}, {"until", start + 500}});
    bob.says({{"type", "prof_lock"}, {"key", "pond"}, {"duration", 700}});
    EXPECT_EQ(asks(ann), (json::object{{"oak", start + 60'000}, {"ore", start + 500}}));
    EXPECT_EQ(asks(ann, "locks").size(), 1U);
    // One second outlasts the ore (500 ms) and the pond's lock (700 ms) but not the oak.
    table.pass(1s);
    EXPECT_EQ(asks(cid).size(), 1U);
    EXPECT_TRUE(asks(cid, "locks").empty());

    table.start();
    Seat& other = table.join("Cid");
    // The cooldown comes back with Ann, not with the server, so Cid sees nothing until she has
    // joined.
    EXPECT_TRUE(asks(other).empty());
    asks(table.join("Ann"));
    EXPECT_EQ(asks(other), (json::object{{"oak", start + 60'000}}));
}

TEST_F(Gathering, WhoeverComesFirstHasTheNodeUntilItHasGrownAgain) {
    ann.says({{"type", "prof_cooldown"}, {"key", "oak"}, {"duration", 60'000}});
    ann.says({{"type", "prof_lock"}, {"key", "oak"}, {"duration", 2'000}});
    const json::object before = asks(cid);
    // Bob may neither free the node (0), shorten its rest (100) nor prolong it (90'000).
    for (const int duration : {0, 100, 90'000}) {
        for (const char* type : {"prof_cooldown", "prof_lock"}) {
            bob.says({{"type", type}, {"key", "oak"}, {"duration", duration}});
            EXPECT_TRUE(ann.heard(type).empty()) << "it would end her work";
        }
    }
    EXPECT_EQ(asks(cid), before);
    // The owner may shorten her own cooldown, here from 60 to 5 seconds, after which Bob can take
    // the node.
    ann.says({{"type", "prof_cooldown"}, {"key", "oak"}, {"duration", 5'000}}); // she has failed
    table.pass(5s);
    bob.says({{"type", "prof_cooldown"}, {"key", "oak"}, {"duration", 60'000}});
    // Ann is never cleared here, so this also counts any refused packet of Bob's that had slipped
    // through.
    EXPECT_EQ(ann.heard("prof_cooldown").size(), 1U);
}

TEST_F(Gathering, NobodyKeepsOthersFromANodeForLongerThanASwing) {
    for (const char* time : {R"("duration":86400000)", R"("until":9007199254740992)"}) {
        ann.writes(fmt::format(R"({{"type":"prof_lock","key":"oak",{}}})", time));
        // The others get both duration and end, cut to the same limit, whichever of the two was
        // sent.
        EXPECT_EQ(bob.last("prof_lock").at("duration"), LONGEST_WORK.count()) << time;
        EXPECT_EQ(bob.last("prof_lock").at("until"), table.now.ms() + LONGEST_WORK.count()) << time;
    }
    table.pass(LONGEST_WORK);
    EXPECT_TRUE(asks(bob, "locks").empty());
}

TEST_F(Gathering, AClockThatIsWrongForAMomentEmptiesNothingForLonger) {
    table.now.wall += 48h;
    ann.says({{"type", "prof_cooldown"}, {"key", "oak"}, {"duration", 60'000}});
    EXPECT_EQ(asks(bob), (json::object{{"oak", table.now.ms() + 60'000}}));
    table.now.wall -= 48h;
    // The end shown moves back with the clock while the 60 seconds left stay the same. Had the end
    // been kept as wall time, the oak would now rest two days longer.
    EXPECT_EQ(asks(bob), (json::object{{"oak", table.now.ms() + 60'000}}));
    table.pass(1min);
    EXPECT_TRUE(asks(ann).empty());

    table.start(); // on what was written by the wrong clock
    Seat& again = table.join("Ann");
    // Her record still names an end about 48 hours ahead, so on loading the rest is cut to the
    // longest allowed and then runs down normally.
    EXPECT_EQ(asks(again), (json::object{{"oak", table.now.ms() + LONGEST_NODE_REST.count()}}));
    table.pass(1min);
    EXPECT_EQ(asks(again), (json::object{{"oak", table.now.ms() + LONGEST_NODE_REST.count() - 60'000}}));
}

TEST_F(Gathering, NobodyEmptiesTheWorldAndTheOldestNodeIsFreeAgain) {
    const auto empties = [](Seat& seat, std::string_view who, int nodes) {
        for (int i = 0; i < nodes; ++i) {
            for (const char* type : {"prof_cooldown", "prof_lock"}) {
                // Later nodes end a little later, so the first one is the oldest both by order and
                // by end.
                seat.says({{"type", type}, {"key", fmt::format("{}{}", who, i)}, {"duration", 60'000 + i}});
            }
        }
    };
    empties(bob, "oak", 1);
    bob.clear();
    empties(ann, "ore", 31);
    // One player holds at most 30 nodes, so ore30 frees ore0, and the others are told so by a
    // duration of 0.
    EXPECT_EQ(bob.last("prof_cooldown").at("key"), "ore0");
    EXPECT_EQ(bob.last("prof_cooldown").at("duration"), 0);
    const json::object cooldowns = asks(ann);
    // Ann's 30 and Bob's oak0.
    EXPECT_EQ(cooldowns.size(), 31U);
    EXPECT_TRUE(cooldowns.contains("oak0") && cooldowns.contains("ore30"));
    EXPECT_EQ(asks(ann, "locks").size(), 2U) << "nobody works at two at once";
    EXPECT_EQ(ann.record().fields().at("prof_cooldowns").at("wendlemoor").as_object().size(), 30U);

    // Players at one address share a limit: three times 30 trees leave 60 nodes, not 90. The
    // newest is still accepted each time, and older ones make room.
    for (Seat* seat : {&ann, &bob, &cid}) table.server->sessions.find(seat->id)->ip = "10.0.0.1";
    for (const auto& [seat, tree] : {std::pair{&ann, "elm"}, {&bob, "fir"}, {&cid, "yew"}}) {
        empties(*seat, tree, 30);
        EXPECT_TRUE(asks(*seat).contains(fmt::format("{}29", tree))) << "nobody is refused";
    }
    EXPECT_EQ(asks(ann).size(), 60U);
}

} // namespace
} // namespace qm
