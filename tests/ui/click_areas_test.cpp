/*
 * Checks that a click in window pixels finds the area drawn there, for four window sizes in both
 * scale modes. The areas are given in logical coordinates; the viewport maps them to the window,
 * and the edges are probed one pixel inside and outside.
 */
#include "ui/click_areas.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

constexpr Size LOGICAL{1280, 768};

TEST(ClickAreas, AnswerWhereTheyAreDrawnInEveryWindow) {
    const Rect button{100, 100, 200, 100};
    ClickAreas<int> areas;
    // Covers everything, so a miss of the button shows up as 1. Where areas overlap, the one added
    // later answers.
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
            // right() and bottom() are the first pixels outside, hence the - 1 here and none
            // below.
            EXPECT_EQ(at(drawn.right() - 1, drawn.bottom() - 1), 2) << window.w;
            EXPECT_EQ(at(drawn.x - 1, drawn.y), 1) << window.w;
            EXPECT_EQ(at(drawn.x, drawn.y - 1), 1) << window.w;
            EXPECT_EQ(at(drawn.right(), drawn.centre().y), 1) << window.w;
            EXPECT_EQ(at(drawn.centre().x, drawn.bottom()), 1) << window.w;
            // Inside the row's full height of 100 to 600 but below its visible part, which ends at
            // 150.
            const Rect hidden = viewport.to_window({400, 160, 50, 10});
            EXPECT_EQ(at(hidden.x, hidden.y), 1) << window.w;
            EXPECT_EQ(areas.at({-1, -1}, viewport), std::nullopt);
        }
    }
}

} // namespace
} // namespace qm
