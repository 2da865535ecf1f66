// Sending: queues, those who don't read, and the streams of steps.
#include <set>

#include "base/text.h"
#include "server/common/map_names.h"
#include "server/lines/pacing.h"
#include "server/table.h"

namespace qm {
namespace {

PlayerMove move_of(const char* player, std::int64_t x, std::int64_t seq) {
    return {.player_id = player, .x = x, .y = 6, .direction = 2, .map = START_MAP, .seq = seq, .map_epoch = 1};
}

std::vector<std::int64_t> steps_seen(Seat& seat) {
    std::vector<std::int64_t> seen;
    for (const json::object& move : seat.heard("player_move")) seen.push_back(int_or(move, "x", 0));
    return seen;
}

TEST(Outbox, CostsNobodyElseAnythingWhenOneStopsReading) {
    Table table;
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    ben.hangs();
    const json::object chat{{"type", "chat"}, {"message", std::string(100'000, 'x')}};
    for (int i = 0; i < 20; ++i) {
        table.server->outbox.broadcast(chat);
        table.pass(1s);
    }
    EXPECT_EQ(ann.heard("chat").size(), 20U);
    EXPECT_FALSE(ann.closed());
    EXPECT_TRUE(ben.closed()) << "nothing was read for 15 seconds";
    EXPECT_EQ(table.server->sessions.find(ben.id)->out.size(), 0U);
}

TEST(Outbox, ClosesWhoLetsTooMuchWait) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.hangs();
    const json::object chat{{"type", "chat"}, {"message", std::string(1'000'000, 'x')}};
    int sent = 0;
    while (sent < 20 && table.server->outbox.send_to("ann", chat)) ++sent;
    EXPECT_EQ(sent, 8);
    EXPECT_TRUE(ann.closed());
    EXPECT_FALSE(table.server->outbox.send_to("Ann", chat));
}

TEST(Outbox, LeavesOutDecorationForSlowLines) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.hangs();
    Outbox& outbox = table.server->outbox;
    outbox.send_to("Ann", json::object{{"type", "chat"}, {"message", std::string(300'000, 'x')}});
    EXPECT_TRUE(outbox.send_to("Ann", json::object{{"type", "npc_state"}}));
    EXPECT_TRUE(outbox.send_to("Ann", json::object{{"type", "chat"}, {"message", "last"}}));
    EXPECT_EQ(outbox.stats.dropped_low, 1U);
    ann.reads();
    EXPECT_EQ(ann.heard("chat").size(), 2U);
    EXPECT_EQ(ann.heard("npc_state").size(), 0U);
}

TEST(Outbox, LetsASlowPlayersOwnPacketsWait) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.hangs();
    EXPECT_TRUE(table.reception->may_speak(ann.id));
    table.server->outbox.send_to("Ann", json::object{{"type", "chat"}, {"message", std::string(300'000, 'x')}});
    EXPECT_FALSE(table.reception->may_speak(ann.id));
    ann.reads();
    EXPECT_TRUE(table.reception->may_speak(ann.id));
}

// Everybody hears how somebody looks: a small packet makes the server tell a lot.
TEST(Outbox, NobodyCanFillUpTheLinesOfTheOthers) {
    Table table;
    Seat &eve = table.join("Eve"), &bob = table.join("Bob");
    eve.says({{"type", "player_update"}, {"data", {{"vanity_cape", std::string(200'000, 'x')}}}});
    bob.hangs();
    int told = 0;
    for (int second = 0; second < 10; ++second) {
        for (; told < 1'000 && table.reception->may_speak(eve.id); ++told) {
            eve.says({{"type", "player_update"}, {"data", {{"progress_only", true}, {"hair_color", {1, 2, 3}}}}});
        }
        table.pass(1s);
    }
    EXPECT_GT(told, 10);
    EXPECT_FALSE(bob.closed());
}

TEST(Outbox, ClosesWhoPingedAndFellSilent) {
    Table table;
    Seat &ann = table.join("Ann"), &quiet = table.join("Quiet"), &held = table.join("Held");
    for (Seat* seat : {&ann, &held}) seat->says({{"type", "ping"}, {"seq", 1}});
    table.server->sessions.find(held.id)->on_hold = true;
    table.pass(44s);
    EXPECT_FALSE(ann.closed());
    table.pass(3s);
    EXPECT_TRUE(ann.closed());
    EXPECT_FALSE(quiet.closed()) << "a client that never pings may be silent";
    EXPECT_FALSE(held.closed()) << "his packets wait at the server's door";
}

TEST(Outbox, BlamesNobodyForTheSleepOfTheMachine) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.says({{"type", "ping"}, {"seq", 1}});
    for (int sleep = 0; sleep < 2; ++sleep) {
        table.pass(2s);
        table.now = table.now + 70s;
        table.pass(2s);
        EXPECT_FALSE(ann.closed());
    }
    table.pass(47s);
    EXPECT_TRUE(ann.closed());
}

TEST(Outbox, SendsOnceToEachOfSeveral) {
    Table table;
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    table.server->outbox.send_to_many({"Ann", "ANN", "", "Ben", "nobody"}, json::object{{"type", "chat"}});
    table.settle();
    EXPECT_EQ(ann.heard("chat").size(), 1U);
    EXPECT_EQ(ben.heard("chat").size(), 1U);
}

TEST(Outbox, ReachesTheLoginFormOnlyWithWhatItShows) {
    Table table;
    Seat &viewer = table.connect(), &ann = table.join("Ann");
    viewer.clear();
    Outbox& outbox = table.server->outbox;
    outbox.broadcast(json::object{{"type", "players"}});
    outbox.broadcast(json::object{{"type", "everybody"}}, "", Audience::everybody);
    outbox.broadcast_to_map("data/maps/Wendlemoor.json", json::object{{"type", "town"}});
    outbox.broadcast_to_map("data/maps/cave.json", json::object{{"type", "cave"}});
    table.settle();
    EXPECT_EQ(viewer.heard().size(), 2U);
    EXPECT_EQ(viewer.heard("everybody").size() + viewer.heard("town").size(), 2U);
    EXPECT_EQ(ann.heard("cave").size(), 0U);
    EXPECT_EQ(ann.heard("players").size() + ann.heard("everybody").size() + ann.heard("town").size(), 3U);
}

TEST(MoveStreams, SendTheNewestStepInEachInterval) {
    Table table;
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    table.pass(100ms);
    MoveStreams& streams = table.server->move_streams;
    for (int i = 0; i < 3; ++i) {
        streams.announce(move_of("Ann", 20 + i, 11 + i), table.now.tick);
        streams.answer(move_of("Ann", 20 + i, 11 + i), 1 + i, table.now.tick);
        table.pass(10ms);
    }
    streams.announce(move_of("Ann", 5, 12), table.now.tick); // older than what waits
    EXPECT_EQ(steps_seen(ben), (std::vector<std::int64_t>{20}));
    table.pass(10ms);
    EXPECT_EQ(steps_seen(ben), (std::vector<std::int64_t>{20, 22}));
    EXPECT_EQ(ann.last("player_move").at("client_seq"), 3);
    EXPECT_FALSE(ben.last("player_move").contains("client_seq"));
    EXPECT_EQ(table.server->outbox.stats.coalesced_superseded, 1U);
}

// A crowd says more than a host's line carries.
TEST(MoveStreams, LetOthersWaitForALineThatIsBehind) {
    Table table;
    Seat& ann = table.join("Ann");
    std::vector<std::string> crowd;
    for (int i = 0; i < 30; ++i) crowd.push_back(table.join("Walker" + std::to_string(i)).name);
    MoveStreams& streams = table.server->move_streams;
    const auto all_step = [&](std::int64_t x) {
        for (const std::string& name : crowd) streams.announce(move_of(name.c_str(), x, x), table.now.tick);
    };
    table.server->outbox.send_to("Ann", json::object{{"type", "chat"}, {"message", std::string(10'000, 'x')}});
    table.pass(100ms);
    ann.clear();
    *ann.waiting = 10'000;
    for (const std::int64_t x : {1, 2, 3}) {
        all_step(x);
        streams.answer(move_of("Ann", 10 + x, x), x, table.now.tick);
        table.pass(100ms);
    }
    EXPECT_EQ(steps_seen(ann), (std::vector<std::int64_t>{11, 12, 13})) << "her own are answered";

    ann.clear();
    for (const std::int64_t x : {4, 5, 6}) {
        *ann.waiting = 0;
        table.pass(100ms);
        *ann.waiting = 10'000;
        all_step(x);
    }
    std::set<std::string> heard_of;
    for (const json::object& move : ann.heard("player_move")) heard_of.insert(text_or(move, "player_id", ""));
    EXPECT_EQ(heard_of.size(), crowd.size()) << "a portion at a time, and each mover in turn";
}

TEST(MoveStreams, ForgetWhoHasGone) {
    Table table;
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    MoveStreams& streams = table.server->move_streams;
    table.pass(100ms);
    streams.announce(move_of("Ann", 20, 1), table.now.tick);
    streams.announce(move_of("Ann", 21, 2), table.now.tick);
    ben.leaves();
    Seat& cid = table.join("Cid"); // sits where Ben sat
    table.pass(100ms);
    EXPECT_TRUE(steps_seen(cid).empty());
    streams.announce(move_of("Ann", 22, 3), table.now.tick);
    streams.announce(move_of("Ann", 23, 4), table.now.tick);
    ann.leaves();
    table.pass(100ms);
    EXPECT_EQ(steps_seen(cid), (std::vector<std::int64_t>{22})) << "or she would stand there again";
}

TEST(Pacing, FollowsTheLine) {
    const ServerSettings settings;
    struct Case {
        LineDelay latency;
        std::int64_t spacing, rewind;
    };
    for (const Case& c : {Case{{0, 0}, 25, 110}, Case{{130, 0}, 25, 110}, Case{{410, 0}, 12, 55},
                          Case{{300, 52}, 15, 68}, Case{{600, 200}, 7, 55}, Case{{170, 0}, 23, 82}}) {
        EXPECT_EQ(step_spacing_ms(c.latency, settings), c.spacing) << c.latency.rtt_ms << " ms";
        EXPECT_EQ(rewind_window_ms(c.latency), c.rewind) << c.latency.rtt_ms << " ms";
    }
    EXPECT_EQ(move_interval_ms(0, settings), 40);
    EXPECT_EQ(move_interval_ms(600'000, settings), 91);
    EXPECT_EQ(move_interval_ms(2'000'000, settings), 160);

    LineDelay latency;
    add_latency_sample(latency, 9'000);
    EXPECT_EQ(latency.rtt_ms, 5'000);
    EXPECT_EQ(latency.jitter_ms, 0);
    latency = {100, 10};
    add_latency_sample(latency, 200);
    EXPECT_DOUBLE_EQ(latency.rtt_ms, 120);
    EXPECT_DOUBLE_EQ(latency.jitter_ms, 23.5);
}

} // namespace
} // namespace qm
