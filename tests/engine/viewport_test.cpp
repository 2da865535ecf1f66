#include "engine/viewport.h"

#include <gtest/gtest.h>

namespace {

using namespace qm;

constexpr Size LOGICAL{1280, 768};

TEST(Viewport, PlacesTheScreenInTheWindow) {
    struct Case {
        Size window;
        Rect stretched, whole;
        double scale;
    };
    for (const Case& c : {
             Case{{1280, 768}, {0, 0, 1280, 768}, {0, 0, 1280, 768}, 1},
             Case{{1920, 1080}, {0, 0, 1920, 1080}, {320, 156, 1280, 768}, 1},
             Case{{2560, 1600}, {0, 0, 2560, 1600}, {0, 32, 2560, 1536}, 2},
             Case{{3840, 2160}, {0, 0, 3840, 2160}, {640, 312, 2560, 1536}, 2},
             Case{{1280, 720}, {0, 0, 1280, 720}, {40, 0, 1200, 720}, 0.9375},
             Case{{800, 600}, {0, 0, 800, 600}, {0, 60, 800, 480}, 0.625},
             Case{{0, 0}, {0, 0, 1, 1}, {0, 0, 1, 1}, 1},
         }) {
        const Viewport whole(c.window, LOGICAL, ScaleMode::whole);
        EXPECT_EQ(Viewport(c.window, LOGICAL, ScaleMode::stretch).area(), c.stretched) << c.window.w;
        EXPECT_EQ(whole.area(), c.whole) << c.window.w;
        EXPECT_DOUBLE_EQ(whole.scale_x(), c.scale) << c.window.w;
    }
    const Viewport barred({1920, 1080}, LOGICAL, ScaleMode::whole);
    EXPECT_EQ(barred.to_logical({320, 156}), (Point{0, 0}));
    EXPECT_EQ(barred.to_logical({319, 155}), (Point{-1, -1}));
}

TEST(Viewport, ReadsTheWordsForItsModes) {
    for (const char* word : {"stretch", "  FILL ", "fractional", "linear"}) {
        EXPECT_EQ(parse_scale_mode(word), ScaleMode::stretch) << word;
    }
    for (const char* word : {"letterbox", "auto", "", "nonsense"})
        EXPECT_EQ(parse_scale_mode(word), ScaleMode::whole) << word;
}

} // namespace
