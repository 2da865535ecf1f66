// Hour, season, weather and doors; and what becomes of the fallen.
#include <fstream>

#include "server/table.h"

namespace qm {
namespace {

TEST(WorldClock, ADayTakesHalfAnHourAndIsTheSameForEverybody) {
    WorldClock clock{Tick{}};
    Tick now{};
    int ticks = 0;
    // The result of update says whether a tick was due, which happens once a second. The 1800th
    // falls on second 1800, and the loop's own step then adds the last 100 ms.
    for (; ticks < 1800; now += 100ms) ticks += clock.update(now);
    EXPECT_EQ(now, Tick{} + 1800s + 100ms);
    // A tick moves the hour on by 48 seconds, so 1800 of them make 86,400, a whole day, and the
    // time is back at 0. The seq does not start over with it.
    EXPECT_EQ(clock.packet({now, {}}).at("time"), 0);
    EXPECT_EQ(clock.packet({now, {}}).at("seq"), 1800);
    // After a standstill it goes on; it doesn't hurry after the time that has passed.
    EXPECT_TRUE(clock.update(now + 1h));
    // The hour's gap gave one tick and not 3600, and the next is due a full second after that one.
    EXPECT_FALSE(clock.update(now + 1h + 900ms));

    Table table;
    // The visitor doesn't log in; hour and weather are told on connecting.
    Seat& visitor = table.connect();
    EXPECT_EQ(visitor.last("world_time_update").at("time"), 0);
    EXPECT_EQ(visitor.last("weather_state").at("season"), "winter");
    Seat& ann = table.join("Ann");
    visitor.clear();
    // Two full seconds make two ticks: 2 * 48 = 96.
    table.pass(2100ms);
    for (Seat* seat : {&visitor, &ann}) EXPECT_EQ(seat->last("world_time_update").at("time"), 96);
    visitor.clear();
    visitor.says({{"type", "world_time_request"}});
    visitor.says({{"type", "weather_state_request"}});
    // One answer to each request, and nothing besides.
    EXPECT_EQ(visitor.heard().size(), 2U);
}

TEST(Weather, FitsTheSeason) {
    // The fixed seed gives the same weather on every run, so the counts below do not waver.
    Random random(3);
    Moment now{Tick{}, WallTime(1000h)};
    Weather weather(random, now);
    std::map<std::string, std::set<std::string>> seen;
    std::map<std::string, int> seasons;
    // Sixty days in steps of a minute, which is 86,400 updates and about 144 years of this world.
    for (int minute = 0; minute < 60 * 24 * 60; ++minute) {
        now = now + 1min;
        const Weather::News news = weather.update(random, now);
        const json::object packet = weather.packet(now);
        const std::string season = text_or(packet, "season", ""), mode = text_or(packet, "mode", "");
        // Counted when the change is announced, or else a season would count once for every minute
        // it lasts.
        if (news == Weather::News::season) ++seasons[season];
        seen[season].insert(mode);
        EXPECT_FALSE(packet.at("thunder").as_bool() && mode != "rain");
        // Both stamps come from one packet, so this is the whole span of the present weather, half
        // an hour to an hour, and not what is left of it.
        const std::int64_t next = packet.at("next_change_ms").as_int64() - packet.at("weather_last_ms").as_int64();
        EXPECT_GE(next, 30 * 60'000);
        EXPECT_LE(next, 60 * 60'000);
    }
    using Modes = std::set<std::string>;
    // The sets have to match exactly: a mode that does not fit the season fails, and so does one
    // that should have come up in sixty days and did not.
    EXPECT_EQ(seen["winter"], Modes{"snow"});
    EXPECT_EQ(seen["spring"], (Modes{"rain", "snow", "none"}));
    EXPECT_EQ(seen["summer"], (Modes{"rain", "none"}));
    EXPECT_EQ(seen["fall"], (Modes{"rain", "none"}));
    EXPECT_NEAR(seasons["summer"], 60 * 24 / 10, 12); // each takes two to three hours, the year ten
}

TEST(Weather, ANewSeasonReloadsTheMapsWhereEverybodyStands) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.clear();
    // No season lasts longer than three hours, so a single update after that time is bound to
    // bring the next one.
    table.now = table.now + 3h;
    table.reception->update(table.now);
    table.settle();
    std::vector<std::string> types;
    for (const json::object& packet : ann.heard()) types.push_back(text_or(packet, "type", ""));
    // The three hours give one tick. The teleport comes before the reload and names the place
    // where she already stands, so she stays there.
    EXPECT_THAT(types, testing::ElementsAre("world_time_update", "teleport", "reload_map", "weather_state"));
    EXPECT_EQ(ann.last("teleport").at("x"), 12);
    EXPECT_EQ(ann.last("teleport").at("map_epoch"), table.server->moves.epoch("Ann"));
    EXPECT_EQ(ann.last("weather_state").at("season"), "spring");
}

TEST(Restart, TheWorldGoesOnWhereItStopped) {
    Table table;
    // A fresh world begins in winter. Spring with a set end is therefore something that a server
    // without the saved state could not show.
    table.server->weather.start_season("spring", table.server->random, table.now);
    table.server->weather.end_season_in(100min, table.now);
    table.pass(20s);
    // Each call connects a new visitor and picks the wanted keys out of what he is told on
    // arrival. So the state is seen as a client sees it.
    const auto told = [&](std::string_view type, std::initializer_list<std::string_view> keys) {
        json::object part;
        Seat& visitor = table.connect();
        for (const std::string_view key : keys) part[key] = visitor.last(type).at(key);
        return part;
    };
    const auto sky = [&] { return told("weather_state", {"season", "mode", "thunder"}); };
    // Both stamps are taken from one packet, so their difference is what is left of the season,
    // here in whole seconds.
    const auto left = [&] {
        const json::object times = told("weather_state", {"season_next_ms", "server_now_ms"});
        return (int_or(times, "season_next_ms", 0) - int_or(times, "server_now_ms", 0)) / 1000;
    };
    const json::object before = sky(), hour = told("world_time_update", {"time"});
    // The test ends here if the shutdown fails, since the comparisons below would then mean
    // nothing.
    ASSERT_TRUE(table.server->shut_down(table.now));
    // These 48 hours would be many seasons long, but the time without a server does not count:
    // 6000 seconds less the 20 that passed above leave 5980.
    table.now = table.now + 48h;
    table.start();
    EXPECT_EQ(sky(), before);
    EXPECT_EQ(told("world_time_update", {"time"}), hour);
    EXPECT_EQ(left(), 100 * 60 - 20);

    // A file that nobody can read costs the hour, and no more.
    for (const char* text : {"{", "[]", R"({"season": "monsoon", "time": -5, "season_left_ms": 1e300})"}) {
        // The stream is a temporary and closes at the end of this statement, so the text is in the
        // file before the server starts. One text breaks off, one is JSON of the wrong kind, and
        // one has impossible values under the right keys.
        std::ofstream(table.folder / "world.json") << text;
        table.start();
        EXPECT_EQ(sky().at("season"), "winter") << text;
    }
}

TEST(Doors, AreTheSameForEverybodyAndForNewcomers) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    table.server->players.go_to_map(bob.record(), "data/maps/cave.json", 1, 1);
    ann.record().stand_at(3, 5);
    // A number written as text is taken as well.
    ann.says({{"type", "door_state"}, {"x", 3}, {"y", "4"}, {"open", true}});
    // This is 27 columns from where she stands and is dropped. Bob's door below is 4 columns away
    // from him and counts.
    ann.says({{"type", "door_state"}, {"x", 30}, {"y", 4}, {"open", true}});
    ann.says({{"type", "door_state"}, {"x", 5}, {"y", 4}, {"open", true}, {"map", "Maps\\Cave.json"}});
    EXPECT_TRUE(bob.heard("door_state").empty()) << "she isn't there";
    // Folder, capitals and ending are taken off the map's name, and the answer calls it "cave".
    bob.says({{"type", "door_state"}, {"x", 5}, {"y", 4}, {"open", true}, {"map", "Maps\\Cave.json"}});
    // Without "open" the door ends up shut. She may shut it at once because she has opened it
    // herself.
    ann.says({{"type", "door_state"}, {"x", 3}, {"y", 4}});
    ann.says({{"type", "door_state"}, {"x", "east"}, {"y", 4}});
    // One for the opening and one for the shutting at (3, 4); her other three packets changed
    // nothing.
    EXPECT_EQ(ann.heard("door_state").size(), 2U);
    EXPECT_EQ(write_json(bob.last("door_state")), R"({"type":"door_state","map":"cave","x":5,"y":4,"open":true})");

    Seat& cid = table.connect();
    cid.says({{"type", "register"}, {"username", "Cid"}, {"password", "secret"}});
    cid.says({{"type", "login"}, {"username", "Cid"}, {"password", "secret"}, {"version", "1.0"}});
    // A door that somebody has used is told to a newcomer even when it is shut again.
    EXPECT_EQ(write_json(cid.last("door_state")),
              R"({"type":"door_state","map":"wendlemoor","x":3,"y":4,"open":false})");
}

TEST(Doors, StayOpenForWhoeverHasJustOpenedThem) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    // Both stand right beside the door, so their distance doesn't decide anything here.
    for (Seat* seat : {&ann, &bob}) seat->record().stand_at(3, 5);
    const auto sets = [](Seat& seat, bool open) {
        // Only the sender's seat is cleared, which is why Ann's needs a clear of its own further
        // down.
        seat.clear();
        seat.says({{"type", "door_state"}, {"x", 3}, {"y", 4}, {"open", open}});
    };
    const auto sees_open = [](Seat& seat) { return seat.last("door_state").at("open").as_bool(); };
    sets(bob, true);
    sets(ann, true);
    table.pass(1s);
    sets(bob, true); // or else he would be the one for whom it is open
    ann.clear();
    // A second after Ann's opening Bob can't shut it. The answer goes to him alone and says that
    // the door is open.
    sets(bob, false);
    EXPECT_TRUE(sees_open(bob)) << "his own screen had shut it";
    EXPECT_TRUE(ann.heard("door_state").empty());
    // That makes three seconds since Ann's opening. Now he may shut it, and she is told.
    table.pass(2s);
    sets(bob, false);
    EXPECT_FALSE(sees_open(ann));
    sets(bob, false);
    EXPECT_TRUE(bob.heard("door_state").empty()) << "it was shut already";

    table.pass(1s);
    sets(ann, true);
    sets(ann, false);
    EXPECT_FALSE(sees_open(bob)) << "she may think better of it";
}

TEST(Doors, ARowOfInventedOnesComesToAnEnd) {
    Table table;
    Doors& doors = table.server->doors;
    // 50 maps get 1000 doors each, no two at the same place. The call goes straight to the doors,
    // so nobody has to stand near them.
    for (std::int64_t i = 0; i < 50'000; ++i)
        doors.set("map" + std::to_string(i % 50), {i, i, true}, "Ann", table.now.tick);
    std::size_t count = 0;
    for (int map = 0; map < 50; ++map) count += doors.touched("map" + std::to_string(map));
    // The limit holds for all maps together: 20,000 of the 50,000 are remembered.
    EXPECT_EQ(count, 20'000U);
}

// Setting the hp to 0 does nothing by itself. The server looks after the fallen when a packet of
// theirs comes in, so the tests let them say something after each fall, and the cleared seat then
// holds what came of it.
struct Fallen : testing::Test {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    void fall(Seat& seat) {
        seat.record().set("hp", 0);
        seat.clear();
    }
};

TEST_F(Fallen, WakesAtTheInnWhenNobodyCanHelp) {
    ann.record().set("last_inn_map", "data/maps/otherinn.json");
    ann.record().set("last_inn_x", 3);
    fall(ann);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().map_key(), "otherinn");
    EXPECT_EQ(ann.record().x(), 3) << "and the step was not taken";
    EXPECT_GE(ann.record().hp(), 50);
    // Bob, who did not fall, hears of it too, with the same epoch that the server holds for Ann.
    for (Seat* seat : {&ann, &bob}) {
        const json::object teleport = seat->last("teleport");
        EXPECT_EQ(teleport.at("reason"), "respawn");
        EXPECT_EQ(teleport.at("map_epoch"), table.server->moves.epoch("Ann"));
        EXPECT_EQ(teleport.at("direction"), 0) << "with her back to the innkeeper";
    }
    EXPECT_EQ(ann.last("chat").at("message"), "You were revived at the last inn.");
    // Once is enough for a while.
    fall(ann);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_TRUE(ann.heard("teleport").empty());
    // After three seconds she can be revived again, and a packet of an unknown type is enough to
    // set it off.
    table.pass(3s);
    ann.says({{"type", "anything"}});
    EXPECT_EQ(ann.heard("teleport").size(), 1U);
}

TEST_F(Fallen, APrisonerWakesInHisCell) {
    ann.record().set("jailed", true);
    table.server->players.go_to_map(ann.record(), "data/maps/jail.json", 4, 4);
    fall(ann);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_GE(ann.record().hp(), 50);
    EXPECT_EQ(ann.record().map_key(), "jail");

    // The staff has brought him out.
    table.server->players.go_to_map(ann.record(), "data/maps/cave.json", 4, 4);
    // The pause after the first revival has to be over, or this second fall would not be helped
    // yet.
    table.pass(3s);
    fall(ann);
    ann.says({{"type", "move"}, {"dx", 1}});
    // The record still says jailed, so that mark alone does not lead back to the cell; one has to
    // fall in the jail. Without an inn of her own she wakes in this one.
    EXPECT_EQ(ann.record().map_key(), "wendlemoorinn");
}

TEST_F(Fallen, WaitsForAPartyThatStillStands) {
    // Bob still stands, so Ann gets a message instead of a teleport.
    table.server->parties.join("Bob", "Ann");
    fall(ann);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.last("chat").at("message"),
              "You are incapacitated. Wait for a revive or have your party return you to an inn.");
    ann.clear();
    // The client's stamp lies 80 ms back, and the server gives that difference back as the hint.
    // Unlike the step above, a ping brings no line about being incapacitated.
    ann.says({{"type", "ping"}, {"seq", 5}, {"client_ts", table.now.ms() - 80}});
    const auto heard = ann.heard();
    ASSERT_EQ(heard.size(), 1U) << "a chat line for each ping";
    EXPECT_EQ(heard[0].at("type"), "pong");
    EXPECT_EQ(heard[0].at("seq"), 5);
    EXPECT_EQ(heard[0].at("rtt_hint"), 80);

    // This clears Bob's seat and not Ann's, so the two pongs below are the earlier one and the new
    // one.
    fall(bob);
    ann.says({{"type", "ping"}});
    EXPECT_EQ(ann.heard("pong").size(), 2U);
    EXPECT_EQ(ann.record().map_key(), "wendlemoorinn") << "the ping revives whose party has fallen too";
}

} // namespace
} // namespace qm
