#include "engine/window.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>

namespace {

using namespace qm;

class SoftwareWindow : public testing::Test {
protected:
    static void SetUpTestSuite() { setenv("SDL_VIDEODRIVER", "dummy", 1); }
};

TEST_F(SoftwareWindow, ShowsTheScreenBetweenBarsAndSavesItWithoutThem) {
    Window window({.window = {1920, 1080}, .scale_mode = ScaleMode::whole, .opengl = false});
    window.canvas().clear({0, 0, 255});
    window.canvas().fill({0, 0, 10, 10}, {255, 0, 0});
    EXPECT_EQ(window.canvas().read().size(), (Size{1280, 768}));
    EXPECT_EQ(window.canvas().read().at(0, 0), to_pixel({255, 0, 0}));

    const Image shown = window.present_and_capture();
    ASSERT_EQ(shown.size(), (Size{1920, 1080}));
    EXPECT_EQ(shown.at(319, 156), to_pixel(BLACK));
    EXPECT_EQ(shown.at(320, 156), to_pixel({255, 0, 0}));
    EXPECT_EQ(shown.at(330, 166), to_pixel({0, 0, 255}));
    EXPECT_EQ(shown.at(1599, 923), to_pixel({0, 0, 255}));
    EXPECT_EQ(shown.at(1600, 923), to_pixel(BLACK));
}

TEST_F(SoftwareWindow, ReportsWhatPlayersDo) {
    Window window({.opengl = false});
    window.events();
    SDL_Event press{};
    press.key = {.type = SDL_KEYDOWN, .state = SDL_PRESSED, .keysym = {.sym = SDLK_w, .mod = KMOD_LSHIFT}};
    SDL_Event click{};
    click.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT, .x = 40, .y = 50};
    SDL_Event turn{};
    turn.wheel = {.type = SDL_MOUSEWHEEL, .y = -2, .direction = SDL_MOUSEWHEEL_NORMAL};
    for (SDL_Event* event : {&press, &click, &turn}) SDL_PushEvent(event);

    std::vector<Event> events = window.events();
    ASSERT_EQ(events.size(), 3u);
    EXPECT_EQ(events[0].kind, Event::Kind::key_down);
    EXPECT_EQ(events[0].key, Key('w'));
    EXPECT_TRUE(events[0].shift);
    EXPECT_EQ(events[1].kind, Event::Kind::mouse_down);
    EXPECT_EQ(events[1].button, 3);
    EXPECT_EQ(events[1].at, (Point{40, 50}));
    EXPECT_EQ(events[2].steps, (Point{0, -2}));
    EXPECT_EQ(key_named(key_name(Key::page_up)), Key::page_up);
}

} // namespace
