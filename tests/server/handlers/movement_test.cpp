// Steps, those of followers, and what a client hears when the server does not take one.
#include "base/files.h"
#include "server/table.h"

namespace qm {
namespace {

// The map on which these tests play unless they name another one. Players who have just joined are
// on it already, which the driven walk relies on when it expects Cid to have stayed.
constexpr const char* HOME = "data/maps/wendlemoor.json";

// Compared as a whole, so that a right tile with a wrong turn fails too. The directions are 0 for
// down (dy 1), 1 for up, 2 for right (dx 1) and 3 for left.
struct Place {
    std::int64_t x, y, direction;
    bool operator==(const Place&) const = default;
};
// GoogleTest finds this through the namespace of Place and prints a failed comparison with it, so
// it has to stay beside the type.
void PrintTo(const Place& place, std::ostream* out) {
    *out << place.x << "," << place.y << " facing " << place.direction;
}
Place place_of(Seat& seat) { return {seat.record().x(), seat.record().y(), seat.record().direction()}; }
Place place_in(const json::object& packet) {
    // A missing field becomes -1, which is neither a tile nor a direction used here, so it cannot
    // match by chance.
    return {int_or(packet, "x", -1), int_or(packet, "y", -1), int_or(packet, "direction", -1)};
}

// Turns him to 0 as well, so that the direction seen afterwards comes from the step under test.
void stand(Table& table, Seat& seat, std::int64_t x, std::int64_t y, std::string_view map = HOME) {
    table.server->players.go_to_map(seat.record(), map, x, y);
    seat.record().face(0);
}

TEST(Movement, GoesOneTileAndTellsEverybodyOnTheMap) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
    stand(table, cid, 5, 5, "data/maps/elsewhere.json");
    struct Case {
        json::object step;
        Place from, to;
    };
    // However large the number, a step is one tile: -99 goes from x 5 to 4. With both dx and dy
    // given, dy wins, so {5, 5} becomes {5, 6}. A number in a string is read as one. At x 49 and
    // at x 0 he only turns, and the others are told of the turn as well.
    for (const Case& c : {
             Case{{{"dx", 1}}, {5, 5, 0}, {6, 5, 2}},
             Case{{{"dx", -99}}, {5, 5, 0}, {4, 5, 3}},
             Case{{{"dx", 1}, {"dy", 1}}, {5, 5, 0}, {5, 6, 0}},
             Case{{{"dy", "-1"}}, {5, 5, 0}, {5, 4, 1}},
             Case{{{"dx", 9e15}}, {49, 5, 0}, {49, 5, 2}}, // the edge of the map turns him only
             Case{{{"dx", -1}}, {0, 0, 0}, {0, 0, 3}},
         }) {
        // Lets enough time go by that the step is not refused for following the last one too soon.
        table.pass(200ms);
        stand(table, ann, c.from.x, c.from.y);
        // Comes after the placing, so that only what the step itself causes is looked at.
        for (Seat* seat : {&ann, &bob, &cid}) seat->clear();
        json::object packet = c.step;
        packet["type"] = "move";
        ann.says(packet);
        EXPECT_EQ(place_of(ann), c.to) << write_json(c.step);
        EXPECT_EQ(place_in(ann.last("player_move")), c.to) << write_json(c.step);
        EXPECT_EQ(place_in(bob.last("player_move")), c.to) << write_json(c.step);
        EXPECT_TRUE(cid.heard("player_move").empty());
    }
    ann.clear();
    // A dx that is no number ends in an error that names the packet's type.
    ann.says({{"type", "move"}, {"dx", nullptr}});
    EXPECT_EQ(ann.last("error").at("message"), "server exception in 'move'");
}

// What the client predicted is settled in each case, so that both stand on the same tile.
TEST(Movement, AnswersARefusedStepToTheMoverAlone) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    std::int64_t seq = 0;
    // Sends one step and says whether it was taken, which shows in Bob hearing of it. Taken or
    // not, Ann has to get an echo with her own number and the tile on which the server has her.
    const auto step = [&](std::int64_t dx, json::object more = {}) {
        more["type"] = "move";
        more["dx"] = dx;
        more["seq"] = ++seq;
        for (Seat* seat : {&ann, &bob}) seat->clear();
        ann.says(more);
        table.pass(40ms); // an echo may have to wait behind the one before
        const json::object echo = ann.last("player_move");
        EXPECT_EQ(int_or(echo, "client_seq", 0), seq);
        EXPECT_EQ(place_in(echo), place_of(ann));
        return !bob.heard("player_move").empty();
    };
    stand(table, ann, 5, 5);
    EXPECT_TRUE(step(1, {{"x", 5}, {"y", 5}}));
    EXPECT_FALSE(step(1, {{"x", 5}, {"y", 5}})) << "starts where he no longer stands";
    // Each call lets 40 ms go by, so this comes 80 ms after the step that was taken.
    EXPECT_FALSE(step(-1)) << "steps back within 110 ms";
    table.pass(200ms);
    EXPECT_TRUE(step(-1));
    table.pass(200ms);
    // The bump returns the new epoch, so one less is what a client would still send that has not
    // heard of it.
    const std::int64_t epoch = table.server->moves.bump_epoch("Ann");
    EXPECT_FALSE(step(1, {{"map_epoch", epoch - 1}})) << "from before a teleport";
    EXPECT_TRUE(step(1, {{"map_epoch", epoch}}));

    // Two in the same moment: the second one comes too soon.
    table.pass(200ms);
    ann.says({{"type", "move"}, {"dx", 1}, {"seq", ++seq}});
    ann.says({{"type", "move"}, {"dx", 1}, {"seq", ++seq}});
    table.pass(40ms);
    // He stood on 6 after the last accepted step, so just one of the two has moved him, while the
    // last echo carries the number of the second.
    EXPECT_EQ(ann.record().x(), 7);
    EXPECT_EQ(ann.last("player_move").at("client_seq"), seq);
    EXPECT_EQ(ann.last("player_move").at("x"), 7);

    // A number that was there already is a repeated packet, which needs no second answer.
    table.pass(200ms);
    ann.clear();
    ann.says({{"type", "move"}, {"dx", 1}, {"seq", seq}});
    table.pass(100ms);
    EXPECT_TRUE(ann.heard("player_move").empty());
    EXPECT_EQ(ann.record().x(), 7);
}

// After a stall of the line the steps of a walk arrive together. Who hurries all the time is still held back.
TEST(Movement, StepsThatArriveInABunchAreTaken) {
    Table table;
    Seat& ann = table.join("Ann");
    stand(table, ann, 5, 5);
    std::int64_t seq = 0;
    // Sends the steps without letting any time pass and returns how many tiles he gained. Each
    // step names the tile on which it would begin if those before it were all taken.
    const auto bunch = [&](int steps) {
        const std::int64_t start = ann.record().x();
        for (std::int64_t x = start; x < start + steps; ++x) {
            ann.says({{"type", "move"}, {"dx", 1}, {"seq", ++seq}, {"x", x}, {"y", 5}});
        }
        return ann.record().x() - start;
    };
    EXPECT_EQ(bunch(5), 5);
    table.pass(1s);
    EXPECT_EQ(bunch(5), 5);
    // He starts from x 15 here, and 25 steps would end at 40, short of the last column at 49. So
    // it is the pace that stops him and not the edge.
    EXPECT_LT(bunch(25), 15);

    // Forth and back: each step names the tile on which it begins, so none of them is stale.
    table.pass(1s);
    stand(table, ann, 5, 5);
    ann.says({{"type", "move"}, {"dx", 1}, {"seq", ++seq}, {"x", 5}, {"y", 5}});
    // A step back in the same moment is taken here, although the bare one in the test above was
    // refused after 80 ms.
    ann.says({{"type", "move"}, {"dx", -1}, {"seq", ++seq}, {"x", 6}, {"y", 5}});
    EXPECT_EQ(place_of(ann), (Place{5, 5, 3}));
}

// A party led by Ann, with Bob behind her and Cid behind Bob, because they join in that order.
// They are put in the table's parties directly, without invitations. The table has to be declared
// before the seats, which are made from it.
struct Walk : testing::Test {
    explicit Walk(bool server_drives = false) : table(settings(server_drives)) {
        for (Seat* seat : {&bob, &cid}) table.server->parties.join(seat->name, "Ann");
    }
    // Static, because it runs while the table is still being made and may not touch any other
    // member.
    static ServerSettings settings(bool server_drives) {
        ServerSettings settings;
        settings.server_drives_followers = server_drives;
        return settings;
    }
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
};
// TEST_F makes its fixture without arguments, so the other setting needs a type of its own.
struct DrivenWalk : Walk {
    DrivenWalk() : Walk(true) {}
};

TEST_F(Walk, FollowersTakeTheTileOfTheOneBeforeThem) {
    stand(table, ann, 5, 5);
    stand(table, bob, 4, 5);
    stand(table, cid, 3, 5);
    // Everybody moves up by one: Ann goes to 6, Bob to her 5 and Cid to Bob's 4.
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(place_of(ann), (Place{6, 5, 2}));
    EXPECT_EQ(place_of(bob), (Place{5, 5, 2}));
    EXPECT_EQ(place_of(cid), (Place{4, 5, 2}));
    // Only the moves of the followers are marked as the server's doing. Ann's own must not be, and
    // Bob hears each of the three once.
    for (const json::object& move : bob.heard("player_move")) {
        EXPECT_EQ(bool_or(move, "server_drive", false), move.at("player_id") != "Ann") << write_json(move);
    }
    EXPECT_EQ(bob.heard("player_move").size(), 3U);
}

TEST_F(Walk, AFollowerFromAnotherMapIsFetched) {
    stand(table, ann, 5, 5);
    stand(table, bob, 40, 40, "data/maps/Cave.json");
    stand(table, cid, 4, 5);
    // A door set on the leader's map before Bob is there, so that he has to be told of it when he
    // is fetched.
    table.server->doors.set("wendlemoor", {1, 2, true}, "Ann", table.now.tick);
    // Puts Bob's epoch ahead first. If fetching him gave him the leader's lower number, it would
    // be a fall, which the checks at the end would see.
    for (int i = 0; i < 5; ++i) table.server->moves.bump_epoch("Bob");
    const std::int64_t epoch = table.server->moves.epoch("Bob");
    ann.says({{"type", "move"}, {"dx", 1}});
    // From before he hears of it, as at the end of a fight.
    bob.says({{"type", "player_update"}, {"data", {{"map", "cave"}, {"x", 40}, {"y", 40}, {"map_epoch", epoch}}}});
    // Bob lands on the leader's new tile, not behind her, and his own late report from the cave
    // does not take him back.
    EXPECT_EQ(place_of(bob), (Place{6, 5, 2})) << "he looks as the leader does";
    EXPECT_EQ(bob.record().map(), HOME);
    // Bob's old tile was 40,40 in the cave. Cid moves up to 5,5, the tile that Ann has just left.
    EXPECT_EQ(place_of(cid), (Place{5, 5, 2})) << "he follows the leader, not the other map's tile";
    EXPECT_EQ(bob.heard("door_state").size(), 1U);
    // Nobody's epoch falls: clients would drop everything about him.
    for (Seat* seat : {&ann, &bob, &cid}) {
        EXPECT_GE(table.server->moves.epoch(seat->name), 5) << seat->name;
        EXPECT_GE(seat->last("teleport").at("map_epoch").as_int64(), 5) << seat->name;
    }
}

TEST_F(Walk, FollowersMayStepByThemselves) {
    stand(table, bob, 9, 9);
    bob.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(place_of(bob), (Place{10, 9, 2}));
}

TEST_F(Walk, AStepIsAnsweredEvenWhenTheLeaderDragsItsWalkerOn) {
    for (Seat* seat : {&ann, &bob, &cid}) stand(table, *seat, 5, 5);
    bob.says({{"type", "move"}, {"dx", 1}, {"seq", 1}});
    bob.says({{"type", "move"}, {"dx", 1}, {"seq", 2}}); // too soon, and the answer has to wait
    // Drags Bob along while the answer to his second step is still waiting, which must not make it
    // get lost.
    ann.says({{"type", "move"}, {"dx", -1}});
    table.pass(100ms);
    // The highest number is sought, because the answer need not be the last move that he hears. A
    // move without a number counts as 0.
    std::int64_t answered = 0;
    for (const json::object& move : bob.heard("player_move")) {
        answered = std::max(answered, int_or(move, "client_seq", 0));
    }
    EXPECT_EQ(answered, 2);
}

TEST_F(DrivenWalk, FollowersAreHeldInPlace) {
    stand(table, bob, 9, 9);
    bob.says({{"type", "move"}, {"dx", 1}, {"seq", 1}});
    // Not even his direction changes. The echo still carries his number, so his client can settle
    // the step that it predicted.
    EXPECT_EQ(place_of(bob), (Place{9, 9, 0}));
    const json::object answer = bob.last("player_move");
    EXPECT_EQ(answer.at("server_drive"), true);
    EXPECT_EQ(answer.at("client_seq"), 1);
    EXPECT_TRUE(ann.heard("player_move").empty());
}

TEST_F(DrivenWalk, FollowersComeAlongToAnotherMap) {
    // Whoever is in a fight is left behind when the leader changes maps, so Cid stays where he is
    // while Bob comes along.
    cid.record().set("in_combat", true);
    ann.says({{"type", "player_update"}, {"data", {{"map", "data/maps/Cave.json"}, {"x", 3}, {"y", 4}}}});
    // The key is the file's name without folder and ending, in lower case.
    EXPECT_EQ(bob.record().map_key(), "cave");
    EXPECT_EQ(bob.record().x(), 3);
    EXPECT_EQ(cid.record().map(), HOME);
}

} // namespace
} // namespace qm
