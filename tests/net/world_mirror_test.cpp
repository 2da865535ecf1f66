/*
 * Checks what the client remembers of the world from the server's packets: doors, townsmen,
 * weather, the clock and emptied nodes. Most tests feed JSON to a Screen and read the result from
 * client.mirror(); the one about the saved clock calls its functions directly with a temporary
 * folder. Two clocks run through all this: a Tick for measuring spans, and the wall time in which
 * the server names its moments.
 */
#include <gmock/gmock.h>

#include "base/temp_folder.h"
#include "net/picture/clock_memory.h"
#include "net/screen.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// All of it comes before there is a world to show it.
TEST(WorldMirror, KeepsWhatWasSaidForAWorldThatComesLater) {
    Screen screen;
    // "inn" and "data/maps/Inn.json" name the same map, so both doors are found under one MapId.
    // The third packet lacks x and adds no door.
    screen.hear(R"({"type":"door_state","map":"inn","x":3,"y":4,"open":true})");
    screen.hear(R"({"type":"door_state","map":"data/maps/Inn.json","x":5,"y":4,"open":false})");
    screen.hear(R"({"type":"door_state","map":"inn","y":4,"open":true})");
    screen.hear(R"({"type":"npc_state","npc":{"id":"Orla","x":3,"y":4,"map_id":"town","rev":5,"direction":9}})");
    // Revision 4 comes after 5 and is ignored, so Orla stays at 3,4.
    screen.hear(R"({"type":"npc_state","npc":{"id":"Orla","x":9,"y":9,"map_id":"town","rev":4}})");
    // Rain in winter is kept as snow, and the storm in the forecast sets thunder.
    screen.hear(R"({"type":"weather_state","season":"winter","mode":"rain","forecast":[{"mode":"storm"}]})");
    screen.hear(R"({"type":"encounter_state","enabled":false})");
    screen.hear(R"({"type":"announce","message":"The fair opens."})");

    const WorldMirror& mirror = screen.client.mirror();
    EXPECT_THAT(mirror.doors(MapId("inn")), ElementsAre(Pair(Pair(3, 4), true), Pair(Pair(5, 4), false)));
    EXPECT_THAT(mirror.doors(MapId("town")), IsEmpty());
    ASSERT_TRUE(mirror.townsmen().contains("Orla"));
    EXPECT_EQ(mirror.townsmen().at("Orla").place, (Place{MapId("town"), {3, 4}}));
    EXPECT_EQ(mirror.townsmen().at("Orla").facing, Direction::left);
    EXPECT_EQ(mirror.weather()->mode, "snow");
    EXPECT_TRUE(mirror.weather()->thunder);
    EXPECT_FALSE(mirror.encounters_enabled());
    EXPECT_EQ(screen.client.panels().announcement.value().text, "The fair opens.");
}

TEST(WorldMirror, TheClockGoesOnBetweenItsPackets) {
    Screen screen;
    screen.hear(R"({"type":"world_time_update","time":86000,"seq":42})");
    // The lower seq marks this packet as older than the one before, so its time must not replace
    // 86,000.
    screen.hear(R"({"type":"world_time_update","time":1,"seq":41})");
    const ClockReading clock = *screen.client.mirror().clock();
    EXPECT_DOUBLE_EQ(clock.at(screen.now), 86'000);
    // The world's clock runs 48 times as fast as the real one: 10 s add 480, and 86,480 less the
    // 86,400 seconds of a day is 80.
    EXPECT_DOUBLE_EQ(clock.at(screen.now + 10s), 80) << "past midnight";
}

TEST(WorldMirror, KnowsNoMomentThatItsClockCannotShow) {
    Screen screen;
    const std::int64_t latest = std::int64_t{1} << 43;
    // 2^43 ms are about 8.8e18 ns, just under the 9.2e18 that a signed 64-bit count can hold. The
    // first element is spelled as a pair because the list takes its type from it.
    for (const auto& [told, known] :
         {std::pair(latest, true), {latest + 1, false}, {std::int64_t{1} << 46, false}, {0, false}}) {
        screen.hear(fmt::format(R"({{"type":"weather_state","season_next_ms":{}}})", told));
        const auto next = screen.client.mirror().weather()->next_season;
        EXPECT_EQ(next && to_epoch_ms(*next) == told, known) << told;
    }
}

TEST(WorldMirror, TheHourOutlastsTheProgram) {
    const test::TempFolder folder;
    const Tick now{std::chrono::hours(5)};
    const WallTime wall{std::chrono::hours(400'000)};
    EXPECT_FALSE(remembered_clock(folder.path(), now, wall));
    remember_clock(folder.path(), {3'600, now}, now, wall);
    // A new program's Tick starts afresh, here at 1 s instead of 5 h, so only the wall time can
    // tell how long it was away: 10 s, or 480 on the world's clock.
    const auto clock = remembered_clock(folder.path(), Tick{} + 1s, wall + 10s);
    ASSERT_TRUE(clock);
    EXPECT_NEAR(clock->at(Tick{} + 1s), 3'600 + 480, 0.01);
    for (const char* damaged : {"", "{", "[]", "{\"ts\":1}"}) {
        folder.write("world_time.json", damaged);
        EXPECT_FALSE(remembered_clock(folder.path(), now, wall)) << damaged;
    }
}

TEST(WorldMirror, NodesAreEmptyForAsLongAsTheServerSays) {
    Screen screen;
    const auto rest = [&](const char* key) -> std::optional<std::int64_t> {
        const auto until = screen.client.mirror().node_empty_until(key);
        if (!until) return std::nullopt;
        return std::chrono::duration_cast<std::chrono::milliseconds>(*until - screen.now).count();
    };
    const std::int64_t soon = to_epoch_ms(screen.wall + 5s);
    // The duration counts before "until", which is long past here; where there is only "until", as
    // with 123 below, a past moment means the node is not empty.
    screen.hear(R"({"type":"prof_cooldown","map":"town","key":"town:1:1","until":7,"duration":3000})");
    screen.hear(fmt::format(R"({{"type":"prof_cooldown","key":"town:2:2","until":{}}})", soon));
    screen.hear(R"({"type":"prof_cooldown","key":"town:3:3","until":123})");
    // The entry "x" has no number and is skipped without costing the node beside it.
    screen.hear(fmt::format(R"({{"type":"prof_cooldown_snapshot","cooldowns":{{"town:4:4":{},"x":"y"}}}})", soon));
    EXPECT_EQ(rest("town:1:1"), 3'000);
    EXPECT_EQ(rest("town:2:2"), 5'000);
    EXPECT_EQ(rest("town:3:3"), std::nullopt);
    EXPECT_EQ(rest("town:4:4"), 5'000);
}

// Or a player whose clock is an hour slow would find every node empty for that hour.
TEST(WorldMirror, MomentsCountByTheServersClock) {
    Screen screen;
    const auto hear_the_hour = [&](WallTime at_the_server) {
        // server_ts is in seconds with a fraction, while "until" is in milliseconds.
        const double seconds = static_cast<double>(to_epoch_ms(at_the_server)) / 1'000;
        screen.hear(fmt::format(R"({{"type":"world_time_update","time":0,"server_ts":{:.3f}}})", seconds));
    };
    // A difference as small as 20 ms is not taken over, so the client's time doesn't jitter with
    // each packet.
    hear_the_hour(screen.wall - 20ms);
    EXPECT_EQ(screen.client.wall_time(), screen.wall) << "that is the time between two frames";
    hear_the_hour(screen.wall + 1h);
    EXPECT_EQ(screen.client.wall_time(), screen.wall + 1h);
    // Counted by the player's own clock this would be an hour and 5 s away; by the server's it is
    // 5 s.
    screen.hear(
        fmt::format(R"({{"type":"prof_cooldown","key":"town:1:1","until":{}}})", to_epoch_ms(screen.wall + 1h + 5s)));
    EXPECT_EQ(screen.client.mirror().node_empty_until("town:1:1"), screen.now + 5s);
    hear_the_hour(screen.wall);
    EXPECT_EQ(screen.client.wall_time(), screen.wall);
}

} // namespace
} // namespace qm
