#include "world/camera.h"

#include <gtest/gtest.h>

#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

MapDocument grass(int width, int height) {
    return MapDocument(map_text("map", std::vector<std::string>(height, std::string(width, '.'))));
}

TEST(Camera, FollowsAsFastWhateverTheFrameRate) {
    const MapDocument map = grass(100, 100);
    const Size screen{1280, 768};
    for (const auto frame : {4ms, 16ms, 80ms}) {
        Camera camera;
        camera.place(map, {50, 50}, screen);
        const PointF target{static_cast<float>(camera.x() + 12 + 32), static_cast<float>(camera.y() - 10)};
        const double from = camera.x(), still = camera.y();
        for (auto time = 0ms; time < 80ms; time += frame) camera.follow(map, target, screen, frame);
        // Half of the way is behind it, and so little up or down doesn't move it.
        EXPECT_NEAR(camera.x() - from, 16, 3.5) << "with frames of " << frame.count() << " ms";
        EXPECT_EQ(camera.y(), still);
    }
}

TEST(Camera, StaysOnTheMapAndFillsTheScreen) {
    struct Case {
        const char* what;
        int width, height;
        Point tile;
        double zoom, x, y;
    };
    const Size screen{1280, 768};
    for (const Case& c : {
             Case{"in a corner", 100, 100, {0, 99}, 1, 640, 100 * 32 - 384},
             Case{"a map as wide as the screen", 40, 24, {3, 3}, 1, 640, 384},
             Case{"a room is doubled", 10, 8, {9, 7}, 2, 160, 128},
             Case{"a small map fills the screen", 20, 12, {0, 0}, 2, 320, 192},
         }) {
        const MapDocument map = grass(c.width, c.height);
        Camera camera;
        camera.place(map, c.tile, screen);
        EXPECT_EQ(zoom_for(map, screen), c.zoom) << c.what;
        EXPECT_EQ(camera.x(), c.x) << c.what;
        EXPECT_EQ(camera.y(), c.y) << c.what;
    }
    const MapDocument map = grass(100, 100);
    Camera camera;
    camera.place(map, {30, 30}, screen);
    camera.follow(map, {70 * 32, 60 * 32}, screen, 16ms);
    EXPECT_EQ(camera.x(), 70 * 32) << "after a teleport it is there at once";
}

} // namespace
