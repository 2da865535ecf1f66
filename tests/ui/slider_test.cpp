/*
 * Drives a Slider with made-up mouse events and checks the value after each. The slider learns its
 * place from draw, as handle is given no rectangle, so the tests draw once before the first event.
 * One test follows a whole drag on an even scale, the other walks over the price scale pixel by
 * pixel and then in steps.
 */
#include "ui/slider.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

using Kind = Event::Kind;

TEST(Slider, FollowsThePointerOnlyWhileItIsHeld) {
    SoftwareCanvas canvas({200, 50});
    Slider slider;
    slider.set_range(1, 11);
    slider.draw(canvas, {50, 20, 100, 10}, {255, 0, 0});
    // The steps build on each other, as the slider remembers whether it is held. Window points are
    // halved: {200, 50} is {100, 25} on the canvas, the middle of a track from 50 to 150, hence 6
    // in 1 to 11. The knob taken at {280, 30} is at 140, which would be 10 if a press on it made
    // it jump, but it stays at 11.
    const struct {
        const char* what;
        Kind kind;
        Point at; // in a window of twice the size
        bool used;
        int value;
    } STEPS[] = {
        {"a move alone", Kind::mouse_move, {200, 50}, false, 1},
        {"a press beside it", Kind::mouse_down, {200, 95}, false, 1},
        {"a press on its middle", Kind::mouse_down, {200, 50}, true, 6},
        {"dragged beyond its end", Kind::mouse_move, {390, 0}, true, 11},
        {"let go", Kind::mouse_up, {390, 0}, true, 11},
        {"a move afterwards", Kind::mouse_move, {100, 50}, false, 11},
        {"the knob is taken by its edge", Kind::mouse_down, {280, 30}, true, 11},
        {"and dragged to the beginning", Kind::mouse_move, {-40, 30}, true, 1},
    };
    for (const auto& step : STEPS) {
        const Pointer pointer{step.at, {{400, 100}, canvas.size(), ScaleMode::stretch}};
        EXPECT_EQ(slider.handle({.kind = step.kind, .button = 1, .at = step.at}, pointer), step.used) << step.what;
        EXPECT_EQ(slider.value(), step.value) << step.what;
    }
    slider.set_value(9);
    // With the end before the beginning, the beginning wins, so 9 becomes 1 and not 0.
    slider.set_range(1, 0); // the stack is gone
    EXPECT_EQ(slider.value(), 1);
}

TEST(Slider, OfPricesHasTheSmallOnesApartAndTheLargeOnesRound) {
    SoftwareCanvas canvas({600, 50});
    Slider price(Slider::Scale::prices);
    price.set_range(1, 99'999);
    price.draw(canvas, {50, 20, 500, 10}, {255, 0, 0});
    const auto value_at = [&](int x) {
        const Pointer pointer{{50 + x, 25}, {canvas.size(), canvas.size(), ScaleMode::stretch}};
        price.handle({.kind = Kind::mouse_down, .button = 1, .at = pointer.at}, pointer);
        return price.value();
    };
    std::int64_t before = 0;
    for (int x = 0; x < 500; ++x) {
        const std::int64_t value = value_at(x);
        // Below 100 a pixel may add no more than 1, so no small price is skipped.
        EXPECT_TRUE(value >= 100 || value <= before + 1) << "at pixel " << x;
        EXPECT_GE(value, before);
        before = value;
    }
    EXPECT_EQ(value_at(499), 99'000);
    price.set_value(100);
    // Each step starts from the value before it. Steps are 10 wide from 100, 100 wide from 1000:
    // 100 + 40 * 10 is 500, and 41 back are 40 tens down to 100 and a single one to 99. The end,
    // 99'999, isn't round, and one step down from it lands on 99'000.
    for (const auto& [steps, value] :
         {std::pair{40, 500}, {-41, 99}, {1, 100}, {90, 1000}, {1, 1100}, {400, 99'999}, {-1, 99'000}}) {
        price.step(steps);
        EXPECT_EQ(price.value(), value) << steps;
    }
}

} // namespace
} // namespace qm
