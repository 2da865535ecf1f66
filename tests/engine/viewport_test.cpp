#include "engine/viewport.h"

#include <gtest/gtest.h>

#include "engine/click_areas.h"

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

TEST(ClickAreas, AnswerWhereTheyAreDrawnInEveryWindow) {
    const Rect button{100, 100, 200, 100};
    ClickAreas<int> areas;
    areas.add({0, 0, 1280, 768}, 1);
    areas.add(button, 2);
    areas.add({400, 100, 50, 500}, {400, 100, 50, 50}, 3); // a row, mostly scrolled out of sight
    for (const Size window : {Size{1280, 768}, {960, 768}, {1920, 1080}, {2560, 1440}}) {
        for (const ScaleMode mode : {ScaleMode::stretch, ScaleMode::whole}) {
            const Viewport viewport(window, LOGICAL, mode);
            const Rect drawn = viewport.to_window(button);
            const auto at = [&](int x, int y) { return areas.at({x, y}, viewport); };
            EXPECT_EQ(at(drawn.centre().x, drawn.centre().y), 2) << window.w;
            EXPECT_EQ(at(drawn.x, drawn.y), 2) << window.w;
            EXPECT_EQ(at(drawn.right() - 1, drawn.bottom() - 1), 2) << window.w;
            EXPECT_EQ(at(drawn.x - 1, drawn.y), 1) << window.w;
            EXPECT_EQ(at(drawn.x, drawn.y - 1), 1) << window.w;
            EXPECT_EQ(at(drawn.right(), drawn.centre().y), 1) << window.w;
            EXPECT_EQ(at(drawn.centre().x, drawn.bottom()), 1) << window.w;
            const Rect hidden = viewport.to_window({400, 160, 50, 10});
            EXPECT_EQ(at(hidden.x, hidden.y), 1) << window.w;
            EXPECT_EQ(areas.at({-1, -1}, viewport), std::nullopt);
        }
    }
}

} // namespace
