/*
 * Checks that drawing, picking and finding the place of a colour agree on one wheel, and how
 * colours survive the way through Hsv and back.
 */
#include "ui/colour_wheel.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

TEST(ColourWheel, WhatIsPickedIsWhatIsShownThere) {
    // With radius 51 the rim lies at 60 + 51 = 111 and 60 - 51 = 9. The top is a quarter turn from
    // red, where red is 127.5 and gets cut to 127.
    const ColourWheel wheel{{60, 60}, 51};
    SoftwareCanvas canvas({120, 120});
    wheel.draw(canvas);
    const Image picture = canvas.take();
    const std::pair<Point, Rgb> cases[] = {
        {{60, 60}, {255, 255, 255}}, {{111, 60}, {255, 0, 0}}, {{60, 9}, {127, 255, 0}}, {{9, 60}, {0, 255, 255}}};
    for (const auto& [at, colour] : cases) {
        const Hsv picked = wheel.pick(at, 1).value();
        EXPECT_EQ(to_rgb(picked), colour) << at.x << "," << at.y;
        EXPECT_EQ(to_rgba(picture.at(at.x, at.y)), Rgba(colour));
        EXPECT_EQ(wheel.place_of(picked), at);
    }
    // 40 across and 40 down is about 56.6 from the centre, beyond the radius.
    EXPECT_FALSE(wheel.pick({100, 100}, 1));
    EXPECT_EQ(to_rgb(*wheel.pick({111, 60}, 0)), (Rgb{0, 0, 0}));
}

TEST(ColourWheel, ColoursComeBackCutOffAndNotRounded) {
    const std::pair<Rgb, Rgb> cases[] = {
        {{246, 250, 255}, {246, 250, 255}}, {{74, 136, 255}, {74, 136, 255}}, {{83, 242, 124}, {82, 242, 124}}};
    for (const auto& [stored, back] : cases) EXPECT_EQ(to_rgb(to_hsv(stored)), back) << int(stored.r);
}

} // namespace
