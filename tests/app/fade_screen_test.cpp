/*
 * Checks a fade's darkness and its end at chosen moments, each on a new screen. Two updates set
 * the time that has passed, then the waiting coroutine runs and one white pixel is drawn over.
 */
#include "app/fade_screen.h"

#include <gtest/gtest.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

TEST(FadeScreen, DarkensInStepsAndMayGiveThePictureBack) {
    using namespace std::chrono_literals;
    struct Case {
        FadeOptions options;
        std::chrono::milliseconds passed;
        int darkness;
        bool over;
    };
    const FadeOptions defeat, rest{.fade_back = true, .hold = 120ms, .step = 18, .delay = 28ms};
    // Darkness grows by one step per delay and stops at 255: with step 18 and delay 28 ms, the
    // 15th step at 420 ms would make 270. After the hold of 120 ms it falls to 252 at 568 ms and
    // to 0 at 960 ms, and one delay later, at 988 ms, the fade is over.
    for (const Case& c : {Case{defeat, 0ms, 0, false}, Case{defeat, 209ms, 0, false}, Case{defeat, 210ms, 25, false},
                          Case{defeat, 2310ms, 255, false}, Case{defeat, 2520ms, 255, true},
                          Case{rest, 419ms, 252, false}, Case{rest, 420ms, 255, false}, Case{rest, 567ms, 255, false},
                          Case{rest, 568ms, 252, false}, Case{rest, 987ms, 0, false}, Case{rest, 988ms, 0, true}}) {
        asio::io_context io;
        FadeScreen fade(io, c.options);
        bool over = false;
        asio::co_spawn(
            io, [&]() -> asio::awaitable<void> { over = co_await fade.answer(); }, asio::detached);
        const Tick start = Tick{} + 1h;
        fade.update(start, {1, 1});
        fade.update(start + c.passed, {1, 1});
        // The coroutine first runs here, after both updates, so an end reached earlier must still
        // answer it.
        io.poll();
        SoftwareCanvas canvas({1, 1});
        canvas.clear(WHITE);
        fade.draw(canvas, {});
        EXPECT_NEAR(to_rgba(canvas.read().at(0, 0)).r, 255 - c.darkness, 1) << c.passed.count() << " ms";
        EXPECT_EQ(over, c.over) << c.passed.count() << " ms";
    }
}

} // namespace
} // namespace qm
