/*
 * Checks how a figure moves smoothly between tiles, and how it works at a skill. A step puts the
 * player on the new tile at once; the walker's offset then lags behind and shrinks to nothing with
 * each update. Further steps wait in a queue, from which an arriving walker takes the next one
 * within the same update. Work takes the place of walking, and runs on the same updates.
 */
#include "figures/walker.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace {

using namespace qm;
using namespace std::chrono_literals;

constexpr int TILE = 32;

// Where the figure is drawn, in pixels. Right after a step from 0 to 1 this is 1 * 32 - 32 = 0, so
// the sum stays continuous although x has jumped.
double place(const Player& player, const Walker& walker) {
    return double(player.x) * TILE + double(walker.offset(TILE).x);
}

TEST(Walker, WalksEvenlyWhileAKeyIsHeld) {
    struct Case {
        const char* name;
        std::vector<Milliseconds> frames; // in turn
    };
    for (const Case& c : {Case{"60 a second", {Milliseconds(1000.0 / 60)}},
                          Case{"whole milliseconds", {17ms, 16ms, 17ms}}, Case{"16 ms", {16ms}}}) {
        Player player(0, 0);
        Walker walker;
        walker.step_time = 160ms;
        walker.steady = true;
        walker.start(player, 1, 0);
        double before = place(player, walker);
        EXPECT_EQ(before, 0) << "the step begins where the last one ended";
        int frames = 0, steps = 0;
        for (std::size_t i = 0; steps < 20; ++i) {
            walker.steady = true;
            // Filled before the update, so that an arrival finds its next step and makes no pause.
            // The player already stands on the target of the running step, so x + 1 is the tile
            // after it.
            if (walker.waiting.empty()) walker.waiting.push_back({player.x + 1, 0});
            ++frames;
            if (walker.update(player, c.frames[i % c.frames.size()]).arrived) {
                // At 60 a second nine frames last 150 ms, too short for a step of 160 ms, so ten
                // are the least.
                EXPECT_TRUE(frames == 10 || frames == 11) << c.name << ": " << frames << " frames in step " << steps;
                frames = 0;
                ++steps;
            }
            const double now = place(player, walker);
            // Ten frames for 32 pixels make 3.2 each. The tolerance is narrow enough to catch a
            // frame without movement as well as one of double length.
            EXPECT_NEAR(now - before, TILE / 10.0, 0.35) << c.name << ", frame " << i;
            before = now;
        }
    }
}

TEST(Walker, NeverJumps) {
    Player player(5, 5);
    Walker walker;
    walker.start(player, 0, -1);
    EXPECT_EQ(player.y, 4);
    EXPECT_EQ(player.direction, Direction::up);
    EXPECT_EQ(walker.offset(TILE), (PointF{0, TILE}));
    walker.update(player, 5s);
    // Less than 32 * 0.22, about 7 pixels, may be covered in one update, however long it lasted.
    EXPECT_GT(walker.offset(TILE).y, TILE * 0.78f) << "a stalled screen slows him down";

    // When the next step becomes known halfway, the rest of this one loses its easing without a jolt.
    Player other(0, 0);
    walker = {};
    walker.start(other, 1, 0);
    double before = 0;
    // The mean of 1.6 pixels means 20 frames for a tile, so 60 are plenty, and merely keep the
    // loop from running on.
    for (int i = 0; i < 60 && walker.is_walking(); ++i) {
        if (i == 8) walker.steady = true;
        walker.update(other, 16ms);
        const double now = place(other, walker);
        EXPECT_GE(now, before);
        EXPECT_LT(now - before, 2.5) << "in frame " << i << "; 1.6 is the mean";
        before = now;
    }
    EXPECT_EQ(before, TILE);
    EXPECT_EQ(walker.pose(Direction::down), Pose{});
    // It was set once, in frame 8, and is gone when the figure stands; that is why the test above
    // sets it anew in every frame.
    EXPECT_FALSE(walker.steady);
}

TEST(Walker, TakesWhatWaits) {
    Player player(1, 1);
    Walker walker;
    walker.start(player, 0, 0);
    EXPECT_FALSE(walker.is_walking());
    walker.start(player, 1, 1);
    EXPECT_EQ(std::pair(player.x, player.y), std::pair(std::int64_t(1), std::int64_t(2))) << "upright wins";

    // The player is at 1, 2 by now. These are places, not directions: the first lies two tiles to
    // the right, the second one below that, with a direction that differs from the movement.
    walker.waiting = {{3, 2}, {3, 3, Direction::up}};
    std::vector<Point> started;
    int arrived = 0;
    // An arrival with something waiting doesn't end the loop, since the next step starts in the
    // same update. The three arrivals are the step begun above and the two from the queue.
    while (walker.is_walking()) {
        const Walker::Progress progress = walker.update(player, 16ms);
        arrived += progress.arrived;
        if (progress.started) started.push_back(*progress.started);
        // True just in the update that starts the first waiting step, when its whole way of 64
        // pixels still lies ahead. The legs don't fall back to the standing frame in between.
        if (started.size() == 1 && progress.started) {
            EXPECT_EQ(player.direction, Direction::right);
            EXPECT_EQ(walker.offset(TILE), (PointF{-2 * TILE, 0})) << "two tiles as one step";
            EXPECT_NE(walker.pose(player.direction).frame, 0);
        }
    }
    EXPECT_EQ(started, (std::vector<Point>{{2, 0}, {0, 1}}));
    EXPECT_EQ(arrived, 3);
    EXPECT_EQ(player.direction, Direction::up) << "as the step says";
}

TEST(Walker, WorksUntilItWasSeen) {
    struct Case {
        const char* name;
        Milliseconds duration, at_least;
        bool seen;
        int ends; // in ms
    };
    // Work that was seen ends after the longer of its two times: 1000 and 2500 make 2500. Unseen
    // it goes on, but not forever: it ends at 2000.
    for (const Case& c : {Case{"seen", 1000ms, 0ms, true, 1000}, Case{"unseen", 1000ms, 0ms, false, 2000},
                          Case{"long", 3000ms, 0ms, true, 3000}, Case{"held", 1000ms, 2500ms, true, 2500}}) {
        Player player(0, 0);
        Walker walker;
        walker.start(player, 1, 0);
        Walker::Work& work = walker.start_work("mining", "pickaxe");
        EXPECT_FALSE(walker.is_walking());
        work.duration = c.duration;
        work.at_least = c.at_least;
        int time = 0;
        // The time is added after each update, so it is what the walker has been given when the
        // work is gone. The limit ends the test if the work never does.
        for (; walker.work() && time < 9999; time += 50) {
            if (c.seen) walker.note_drawn();
            walker.update(player, 50ms);
        }
        EXPECT_EQ(time, c.ends) << c.name;
    }

    Player player(0, 0);
    Walker walker;
    // One digit for every 50 ms. A blow of the pickaxe takes ten of them, 500 ms: six raised, one
    // on the way, three down. Fishing holds one frame throughout.
    for (const auto& [skill, frames] : {std::pair{"mining",
                                                  "0000001222"
                                                  "0000001222"},
                                        {"Fishing", "22222222222222222222"}}) {
        walker.start_work(skill);
        std::string seen;
        for (int i = 0; i < 20; ++i) {
            seen += fmt::to_string(walker.pose(Direction::left).frame);
            walker.update(player, 50ms);
        }
        EXPECT_EQ(seen, frames) << skill;
    }
}

} // namespace
