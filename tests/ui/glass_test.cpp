/*
 * Checks that panels reuse their image, by counting the images made, and that a drawn panel has
 * the right pixels at chosen spots.
 */
#include "ui/glass.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

TEST(GlassPanel, IsMadeOnceForEachSize) {
    SoftwareCanvas canvas({600, 600});
    draw_glass_panel(canvas, {10, 10, 480, 500}, {.header = 34});
    const auto made = Image::made();
    // Only the position differs, so nothing new is made; one more pixel of height below needs
    // another image.
    draw_glass_panel(canvas, {50, 20, 480, 500}, {.header = 34});
    EXPECT_EQ(Image::made(), made);
    draw_glass_panel(canvas, {50, 20, 480, 501}, {.header = 34});
    EXPECT_EQ(Image::made(), made + 1);
}

TEST(GlassPanel, HasRoundCornersASheenAndAShadowBelow) {
    SoftwareCanvas canvas({120, 120});
    canvas.clear(CLEAR);
    // Covers x 10 to 109 and y 10 to 89, with the header down to 41. So y = 91 is in the shadow
    // and 95 already past it.
    draw_glass_panel(canvas, {10, 10, 100, 80}, {.header = 32});
    const auto at = [&](int x, int y) { return to_rgba(canvas.pixels().row(y)[x]); };
    EXPECT_EQ(at(10, 10).a, 0) << "outside the round corner";
    EXPECT_GT(at(60, 50).a, 245) << "nearly opaque";
    EXPECT_GT(at(60, 17).r, at(60, 30).r + 20) << "the sheen fades down the header";
    EXPECT_EQ(at(60, 60), at(60, 70)) << "and ends there";
    EXPECT_GT(at(60, 91).a, 0) << "shadow";
    EXPECT_EQ(at(60, 95).a, 0);
    // A negative width and a header taller than its panel only have to be survived.
    draw_glass_panel(canvas, {0, 0, -5, 10});
    draw_glass_panel(canvas, {0, 0, 3, 3}, {.header = 100});
}

} // namespace
