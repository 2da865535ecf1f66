/*
 * Checks the ranking panel from two sides: what it asks of the server while it is open, and how it
 * draws what comes back. The first test lets the playground answer and counts requests over
 * simulated time. The second holds the server off with a long delay and feeds in leaderboard_data
 * packets by hand, with too many entries, wrong types and no data. Guest::sent() hands out packets
 * only once, so each count covers the time since the last one.
 */
#include <gmock/gmock.h>

#include "net/network_client.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::SizeIs;

TEST(Leaderboards, HaveElevenTabsAndAskOnlyWhileOpen) {
    Playground ground;
    ground.join("Bob", [](Player& him) { him.professions["Woodcutting"] = {7, xp_floor(7)}; });
    Guest& ann = ground.join("Ann");
    ann.press(Key('l'));
    ground.pass(11s);
    // Eleven seconds fit one request at opening and two more at five-second steps.
    EXPECT_THAT(ann.sent("leaderboard_request"), SizeIs(3));
    EXPECT_TRUE(ann.shows("Leaderboards  (updated "));
    for (const char* tab : {"XP", "Kills", "Deaths", "Time"}) EXPECT_TRUE(ann.shows(tab)) << tab;
    for (const std::string_view tab : SKILLS) EXPECT_TRUE(ann.shows(tab)) << tab;
    for (int i = 0; i < 12; ++i) ann.press(Key('d'));
    EXPECT_TRUE(ann.shows("1. Bob - Lv 7"));
    ann.click("Deaths");
    EXPECT_TRUE(ann.shows("Ann - 0 deaths"));

    ann.press(Key('l'));
    ground.pass(6s);
    EXPECT_THAT(ann.sent("leaderboard_request"), SizeIs(0));
    ann.press(Key('l'));
    ann.press(Key('b'));
    EXPECT_TRUE(ann.shows("Monster Codex") && !ann.shows("Leaderboards"));
}

TEST(Leaderboards, ScrollThroughAHundredAndSurviveNonsense) {
    Playground ground;
    ground.join("Bob");
    Guest& ann = ground.join("Ann");
    ann.delay = 1h; // the test answers in the server's place
    ann.press(Key('l'));
    json::array best;
    // 150 entries go in and only 100 may be listed. 3725 seconds are 1h 2m 5s, shown as "1h 2m",
    // and the missing deaths count as 0.
    for (int i = 1; i <= 150; ++i) best.push_back({{"name", fmt::format("P{}", i)}, {"exp", i}, {"time_played", 3725}});
    // A time stamp one minute ahead of the client's clock would give a negative age, which has to
    // be shown as 0s.
    const std::int64_t ahead = to_epoch_ms(ann.net().wall_time() + 1min);
    ann.hears({{"type", "leaderboard_data"},
               {"ts", ahead},
               {"data", {{"exp", best}, {"time_played", best}, {"deaths", best}, {"kills", 3}}}});
    EXPECT_TRUE(ann.shows("(updated 0s ago)") && ann.shows("1. P1 - 1 xp (Lv 1)"));
    // Far more than the list is long, so the scroll must stop at the last entry. If it counted on
    // beyond the end, the single step up below would not move P100 out of sight.
    ann.wheel(-500);
    EXPECT_TRUE(ann.shows("100. P100") && !ann.shows("P101"));
    ann.press(Key::up);
    EXPECT_FALSE(ann.shows("P100"));
    ann.click("Time");
    EXPECT_TRUE(ann.shows("1. P1 - 1h 2m"));
    ann.wheel(-500);
    ann.press(Key::left);
    EXPECT_TRUE(ann.shows("1. P1 - 0 deaths"));
    ann.click("Kills");
    EXPECT_TRUE(ann.shows("No entries yet."));

    // With neither a usable time nor data, the panel falls back to the players it knows of, with 0
    // kills each, and leaves out the age.
    ann.hears({{"type", "leaderboard_data"}, {"ts", "soon"}, {"data", nullptr}});
    EXPECT_TRUE(ann.shows("Ann - 0 kills") && ann.shows("Bob - 0 kills") && !ann.shows("updated"));
    ann.click(Point{640, 20});
    EXPECT_FALSE(ann.shows("Leaderboards"));
}

} // namespace
} // namespace qm
