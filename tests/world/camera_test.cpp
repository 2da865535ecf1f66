/*
 * Checks where the camera stands on maps of plain grass: how it follows a target, how the edges of
 * the map hold it, and how it is turned into places on the screen by View. Its x and y are the
 * middle of the picture in pixels of the map before enlarging, with 32 to a tile. Each test calls
 * place first, and then follow once per frame where movement matters.
 */
#include "world/camera.h"

#include <gtest/gtest.h>

#include "world/draw/view.h"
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
        // The target is 44 pixels to the right, and 12 of them are slack that the camera leaves:
        // half of the other 32 is 16, while half of 44 would be 22 and fail.
        const PointF target{static_cast<float>(camera.x() + 12 + 32), static_cast<float>(camera.y() - 10)};
        const double from = camera.x(), still = camera.y();
        // Makes 20, 5 or 1 calls for the same 80 ms, which must come to about the same way.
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
    // In the corner the middle stays half a screen from the edges: x is 1280 / 2 and y is 3200 -
    // 384. The room of 320 by 256 pixels is doubled, doesn't fill the screen even so, and is
    // centred at 160, 128.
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
    // The target is 40 tiles to the right, too far for a walk, so a single frame of 16 ms is
    // enough.
    camera.follow(map, {70 * 32, 60 * 32}, screen, 16ms);
    EXPECT_EQ(camera.x(), 70 * 32) << "after a teleport it is there at once";
}

TEST(Camera, KeepsAWalkerStillWhileTheLandMoves) {
    const MapDocument map = grass(60, 60);
    for (const Size screen : {Size{1280, 768}, Size{1280, 2200}}) { // the second one enlarges the map by 1.15
        Camera camera;
        camera.place(map, {30, 30}, screen);
        int place = 0, moves = 0;
        for (int frame = 0; frame < 140; ++frame) {
            // Steps of 1.6 pixels and uneven frames would make the figure tremble if camera and
            // walker were rounded apart. The walk ends near 1198, before the edge stops the camera
            // of the first screen at 1280.
            const float walked = 1.6f * float(frame);
            const PointF middle{30.5f * 32 + walked, 30.5f * 32};
            camera.follow(map, middle, screen, frame % 3 ? 16ms : 17ms);
            const View view(map, camera, screen);
            const int now = view.to_screen(middle - PointF{16, 16}).x;
            // The first 60 frames are left out, while the camera is still catching up.
            moves += frame > 60 && now != place;
            place = now;
        }
        EXPECT_LE(moves, 1) << "on a screen " << screen.h << " high";
    }
}

} // namespace
