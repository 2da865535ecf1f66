/*
 * Checks when the client's frame loop draws, whether its picture comes back after framebuffers
 * have failed, and how fast its frames follow each other. The loop tests open a screen in a
 * ClientContext, run frames by hand and then count the calls or read a pixel back. Both pick SDL's
 * video driver through the environment before they build the context, as SDL reads it when video
 * starts. The pace test has no window: a clock moved by hand goes through FramePace for ten
 * seconds.
 */
#include "client/frame_loop.h"

#include <SDL2/SDL_video.h>
#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/leaks_of_drivers.h"

namespace qm {
namespace {

struct Counting final : ModalScreen {
    void update(Tick, Size) override { ++updates; }
    void draw(Canvas&, const Pointer&) override { ++drawings; }
    int updates = 0, drawings = 0;
};

// SDL counts window ids from 1, so the first id that answers is the context's window. A window has
// to exist by now, as the search goes on until it finds one.
SDL_Window* only_window() {
    Uint32 id = 1;
    while (!SDL_GetWindowFromID(id)) ++id;
    return SDL_GetWindowFromID(id);
}

TEST(FrameLoop, GoesOnWithoutAPictureWhileNobodyCanSeeTheWindow) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    ClientSettings settings;
    settings.window.opengl = false;
    ClientContext context(settings, {});
    FrameLoop loop(context);
    Counting screen;
    const auto opened = context.screens.open(screen);
    struct {
        const char* name;
        void (*change)(SDL_Window*);
        int drawings;
    } const cases[] = {{"shown", SDL_ShowWindow, 1}, {"away", SDL_HideWindow, 0}, {"back", SDL_ShowWindow, 1}};
    for (const auto& [name, change, drawings] : cases) {
        change(only_window());
        screen.drawings = screen.updates = 0;
        loop.frame(context.window.events());
        EXPECT_EQ(screen.drawings, drawings) << name;
        // A hidden window stops the drawing but not the game: one update is due in all three
        // cases.
        EXPECT_EQ(screen.updates, 1) << name;
        EXPECT_EQ(loop.is_seen(), drawings == 1) << name;
    }
}

struct Red final : ModalScreen {
    void update(Tick, Size) override {}
    void draw(Canvas& canvas, const Pointer&) override { canvas.fill(canvas.area(), {255, 0, 0, 255}); }
};

TEST(FrameLoop, ShowsItsPictureAgainWhenADriverHasRefusedItAfterASleep) {
    [[maybe_unused]] const LeaksOfDrivers unchecked;
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    std::chrono::milliseconds passed{};
    ClientSettings settings;
    settings.window.opengl = settings.window.opengl_without_card = true;
    // Both clocks read passed by reference, so adding to it is all it takes to move time.
    ClientContext context(
        settings, {}, {.tick = [&] { return Tick{} + 1h + passed; }, .wall = [&] { return WallTime{} + 1h + passed; }});
    if (!context.window.uses_opengl()) GTEST_SKIP() << "no OpenGL here";
    FrameLoop loop(context);
    Red screen;
    const auto opened = context.screens.open(screen);
    const auto shown = [&] {
        loop.frame({});
        return to_rgba(context.window.canvas().read().at(9, 9)).r;
    };
    EXPECT_EQ(shown(), 255);
    const auto willing = epoxy_glCheckFramebufferStatus;
    for (int sleep = 0; sleep < 2; ++sleep) {
        passed += 1min;
        // Zero is not GL_FRAMEBUFFER_COMPLETE, so a check made during the next 120 frames fails.
        // They cover 1.92 s; then the saved pointer goes back.
        epoxy_glCheckFramebufferStatus = [](GLenum) -> GLenum { return 0; };
        for (int frame = 0; frame < 120; ++frame, passed += 16ms) loop.frame({});
        epoxy_glCheckFramebufferStatus = willing;
        passed += 1s;
        EXPECT_EQ(shown(), 255);
    }
}

// Ten seconds of frames, each of which takes `work` and then whatever the driver waits for.
struct Played {
    double frames_a_second;
    bool left_to_driver;
};
Played play(Milliseconds work, bool driver_waits, int rate) {
    constexpr int SCREEN = 60;
    FramePace pace;
    const Tick begin = Tick{} + 1h;
    Tick now = begin;
    int frames = 0;
    bool left_to_driver = true;
    for (; now < begin + 10s; ++frames) {
        const bool is_long = frames % 200 == 199;
        now += std::chrono::duration_cast<Tick::duration>(is_long ? 90ms : work);
        if (driver_waits && frames % 200 > 3) { // after a long frame some are taken at once
            // The screen's next refresh, counted from begin: at 20 ms one period of 16.7 ms is
            // over, shown is 2 and the driver returns at 33.3 ms.
            const auto shown = (now - begin) * SCREEN / 1s + 1;
            now = std::max(now, begin + shown * std::chrono::nanoseconds(1s) / SCREEN);
        }
        left_to_driver = pace.driver_waits(now, rate);
        if (!left_to_driver) now = std::max(now, pace.next(now, rate));
    }
    return {frames / 10.0, left_to_driver};
}

TEST(FramePace, NeverOutrunsTheScreenAndHindersNoDriverThatWaits) {
    struct {
        const char* name;
        Milliseconds work;
        bool driver_waits;
        int rate;
        double least, most;
    } const cases[] = {{"a good driver", 3ms, true, 60, 56, 62},
                       {"a driver that doesn't wait", 3ms, false, 60, 56, 64},
                       {"the same on a quick screen", 3ms, false, 144, 130, 150},
                       {"a machine that is too slow", 25ms, false, 60, 38, 41}};
    for (const auto& [name, work, driver_waits, rate, least, most] : cases) {
        const Played played = play(work, driver_waits, rate);
        EXPECT_GE(played.frames_a_second, least) << name;
        EXPECT_LE(played.frames_a_second, most) << name;
        // With 25 ms of work the frames are further apart than 16.7 ms anyway, so no pause is due.
        // Together with the 90 ms frame, 200 of them take 5065 ms, which is about 39.5 a second.
        EXPECT_EQ(played.left_to_driver, driver_waits || work > 20ms) << name;
    }
}

} // namespace
} // namespace qm
