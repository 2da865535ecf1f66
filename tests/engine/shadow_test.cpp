#include "engine/shadow.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

TEST(Shadow, LiesFlatBelowItsCaster) {
    Pixels pixels({32, 64});
    for (int y = 32; y < 64; ++y) std::fill_n(pixels.row(y), 32, to_pixel({255, 0, 0})); // only the lower half
    const Image caster(std::move(pixels));
    struct Case {
        const char* what;
        ShadowOptions options;
        Rect place;
        Point dark, clear;
    };
    for (const Case& c : {
             Case{"as usual", {}, {100, 118, 32, 46}, {100, 163}, {100, 130}},
             Case{"upside down", {.upside_down = true}, {100, 118, 32, 46}, {131, 118}, {131, 150}},
             Case{"moved and narrower", {{3, -4}, {0.5f, 0.5f}}, {111, 128, 16, 32}, {111, 159}, {110, 159}},
             Case{"hardly there", {.scale = {0, 0}}, {115, 161, 2, 3}, {115, 163}, {114, 163}},
         }) {
        SoftwareCanvas canvas({200, 200});
        canvas.clear(WHITE);
        EXPECT_EQ(draw_shadow(canvas, caster, {100, 100}, c.options), c.place) << c.what;
        const Rgba dark = to_rgba(canvas.pixels().row(c.dark.y)[c.dark.x]);
        EXPECT_NEAR(dark.r, 255 - 89 * (255 - 18) / 255, 2) << c.what;
        EXPECT_NEAR(dark.b, 255 - 89 * (255 - 30) / 255, 2) << c.what;
        EXPECT_EQ(canvas.pixels().row(c.clear.y)[c.clear.x], to_pixel(WHITE)) << c.what;
    }
    SoftwareCanvas canvas({10, 10});
    EXPECT_TRUE(draw_shadow(canvas, {}, {5, 5}).empty());
}

} // namespace
