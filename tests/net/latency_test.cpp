/*
 * Feeds chosen samples, pings and pongs to a Latency and checks the figures it derives, with clock
 * times passed in so that nothing really waits. The second test is one running story: each check
 * builds on the pings and pongs before it, so its steps can't change places.
 */
#include "net/picture/latency.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

using Samples = std::vector<double>;

TEST(Latency, FollowsItsSamplesSlowlyAndIgnoresNonsense) {
    struct Case {
        Samples samples;
        double round_trip, jitter;
    };
    // A sample moves the round trip by a fifth of the difference and the jitter, from 0, by 0.15
    // of it: 40 and then 60 give 44 and 3. A sample counts as 5,000 at most, and one of 0 or less
    // is skipped.
    for (const Case& c : {Case{{40}, 40, 0}, Case{{40, 60}, 44, 3}, Case{{40, 0, -7}, 40, 0}, Case{{9'000}, 5'000, 0},
                          Case{{5'000, 80}, 4'016, 738}}) {
        Latency latency;
        for (const double sample : c.samples) latency.add_sample(sample);
        EXPECT_NEAR(latency.round_trip(), c.round_trip, 1e-9) << testing::PrintToString(c.samples);
        EXPECT_NEAR(latency.jitter(), c.jitter, 1e-9) << testing::PrintToString(c.samples);
        EXPECT_NEAR(latency.one_way(), c.round_trip / 2, 1e-9);
    }
}

TEST(Latency, PingsFromTheLoginOnAndSuspectsASilentLine) {
    const Tick start{std::chrono::hours(1)};
    const WallTime wall{std::chrono::hours(400'000)};
    Latency latency({2'500ms, 16'000ms});
    EXPECT_FALSE(latency.next_ping(start, wall)) << "nobody answers before the login";

    latency.start(start);
    const auto ping = latency.next_ping(start, wall);
    ASSERT_TRUE(ping);
    EXPECT_FALSE(latency.next_ping(start + 2'499ms, wall));
    latency.read_pong(*ping, start + 70ms, wall + 70ms);
    EXPECT_EQ(latency.round_trip(), 70);

    for (Tick now = start + 2'500ms; now <= start + 15s; now += 2'500ms) EXPECT_TRUE(latency.next_ping(now, wall));
    EXPECT_EQ(latency.round_trip(), 70) << "15 seconds are no silence yet";
    // The last pong came at 70 ms, so the silence is now 17,430 ms, more than the 16,000 allowed.
    latency.next_ping(start + 17'500ms, wall);
    EXPECT_EQ(latency.round_trip(), 5'000);
    EXPECT_GE(latency.jitter(), 120);

    // Its ping is forgotten by now, but the answer carries the time itself.
    latency.read_pong(*ping, start + 18s, wall + 18s);
    // The late pong makes a sample of 18 seconds, which is cut to 5,000.
    EXPECT_EQ(latency.round_trip(), 5'000);
    latency.start(start + 20s);
    EXPECT_EQ(latency.round_trip(), 0) << "a new login measures anew";
}

} // namespace
} // namespace qm
