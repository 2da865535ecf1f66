#include "engine/canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

Image one_pixel(Rgba colour) {
    SoftwareCanvas canvas({1, 1});
    canvas.clear(colour);
    return canvas.take();
}

// The sum of all opacity, in whole pixels.
double covered(SoftwareCanvas& canvas) {
    double sum = 0;
    for (const Pixel pixel : canvas.pixels().data) sum += double(pixel >> 24) / 255;
    canvas.clear(CLEAR);
    return sum;
}

TEST(Canvas, TintsAPictureOrFillsItsShape) {
    const auto drawn = [](Rgba colour, const DrawOptions& options) {
        SoftwareCanvas canvas({1, 1});
        canvas.draw(one_pixel(colour), Point{}, options);
        return to_rgba(canvas.pixels().data[0]);
    };
    const Rgb ink{9, 90, 200};
    EXPECT_EQ(drawn({100, 200, 50}, {.tint = {255, 0, 128}}), (Rgba{100, 0, 25}));
    EXPECT_EQ(drawn({100, 200, 50}, {.tint = ink, .silhouette = true}), ink);
    EXPECT_EQ(drawn({255, 255, 255, 100}, {.tint = ink, .silhouette = true}).a, 100);
}

TEST(Canvas, DarkensEachPixelByItsByte) {
    SoftwareCanvas canvas({4, 1});
    canvas.clear(WHITE);
    const Plane darkness{{5, 1}, {255, 0, 255, 100, 255}};
    {
        const Clip clip(canvas, {0, 0, 3, 1});
        canvas.darken(darkness, {-1, 0});
    }
    EXPECT_EQ(canvas.pixels().data, (std::vector<Pixel>{0xFFFFFFFF, 0xFF000000, 0xFF9B9B9B, 0xFFFFFFFF}));
    canvas.darken(darkness, {3, 0}, 128);
    EXPECT_EQ(canvas.pixels().data[3], 0xFF7F7F7F);
}

TEST(Canvas, ALayerBeginsEmptyAndJoinsAsAWholeWithoutAPicture) {
    SoftwareCanvas canvas({4, 1});
    canvas.clear({10, 0, 0});
    const std::uint64_t made = Image::made();
    canvas.draw_layer({9, 9}, {0, 0, 1, 1}, {}, [](Canvas& layer) { layer.clear({0, 0, 77}); });
    canvas.draw_layer({2, 1}, canvas.area(), {.blend = Blend::add_rgb}, [](Canvas& layer) {
        EXPECT_EQ(layer.clip(), Rect(0, 0, 2, 1));
        layer.fill({1, 0, 1, 1}, {90, 0, 0});
        layer.fill({1, 0, 1, 1}, {20, 30, 0});
    });
    EXPECT_EQ(canvas.pixels().data, (std::vector<Pixel>{0xFF00004D, 0xFF0A0000, 0xFF1E1E00, 0xFF1E1E00}));
    EXPECT_EQ(Image::made(), made);
}

TEST(Canvas, BlendsInEachWay) {
    struct Case {
        const char* what;
        Blend blend;
        Rgba below, above, result;
    };
    const Rgba red{200, 0, 0}, half_white{255, 255, 255, 128};
    for (const Case& c : {
             Case{"opaque covers", Blend::alpha, red, {1, 2, 3}, {1, 2, 3}},
             Case{"nothing changes nothing", Blend::alpha, {7, 99, 201}, CLEAR, {7, 99, 201}},
             Case{"half covers half", Blend::alpha, BLACK, half_white, {128, 128, 128}},
             Case{"on an empty layer it stays itself", Blend::alpha, CLEAR, {80, 160, 240, 128}, {80, 160, 240, 128}},
             Case{"light adds up to white", Blend::add_rgb, red, {100, 50, 0}, {255, 50, 0}},
             Case{"light on an empty layer is not seen", Blend::add_rgb, CLEAR, {100, 50, 0}, CLEAR},
             Case{"a glow is seen there", Blend::add_rgba, CLEAR, {100, 50, 0}, {100, 50, 0}},
             Case{"multiply darkens", Blend::multiply_rgb, {200, 100, 50}, {128, 255, 0}, {100, 100, 0}},
             Case{"multiply cuts out", Blend::multiply_rgba, red, CLEAR, CLEAR},
             Case{"the lighter one wins", Blend::max_rgb, {200, 10, 30}, {100, 50, 30}, {200, 50, 30}},
         }) {
        SoftwareCanvas canvas({1, 1});
        canvas.clear(c.below);
        canvas.draw(one_pixel(c.above), {0, 0}, {.blend = c.blend});
        const Rgba result = to_rgba(canvas.pixels().data[0]);
        const auto near = [](int a, int b) { return std::abs(a - b) <= 1; };
        EXPECT_TRUE(near(result.r, c.result.r) && near(result.g, c.result.g) && near(result.b, c.result.b) &&
                    near(result.a, c.result.a))
            << c.what << ": " << int(result.r) << " " << int(result.g) << " " << int(result.b) << " " << int(result.a);
    }
}

TEST(Canvas, ShapesCoverTheirArea) {
    constexpr double PI = std::numbers::pi;
    const PointF clockwise[] = {{2, 2}, {42, 2}, {42, 22}, {22, 22}, {22, 42}, {2, 42}};
    std::vector<PointF> other_way(std::rbegin(clockwise), std::rend(clockwise));
    SoftwareCanvas canvas({100, 100});
    struct Case {
        const char* what;
        std::function<void()> draw;
        double area;
    };
    const std::vector<Case> cases{
        {"a circle",
         [&] {
             canvas.fill_circle({50, 50}, 40, WHITE);
         },
         PI * 1600},
        {"half of it beyond the left edge",
         [&] {
             canvas.fill_circle({0, 50}, 40, WHITE);
         },
         PI * 800},
        {"half of it beyond the right edge",
         [&] {
             canvas.fill_circle({100, 50}, 40, WHITE);
         },
         PI * 800},
        {"a quarter",
         [&] {
             canvas.fill_circle({0, 0}, 40, WHITE);
         },
         PI * 400},
        {"an ellipse",
         [&] {
             canvas.fill_ellipse({10, 30, 80, 40}, WHITE);
         },
         PI * 800},
        {"a ring",
         [&] {
             canvas.circle({50, 50}, 40, WHITE, 10);
         },
         PI * 700},
        {"a quarter of a ring",
         [&] {
             canvas.arc({10, 10, 80, 80}, 0, 90, WHITE, 10);
         },
         PI * 175},
        {"round corners",
         [&] {
             canvas.fill_round({10, 10, 80, 60}, WHITE, 20);
         },
         4800 - (4 - PI) * 400},
        {"one round corner",
         [&] {
             canvas.fill_round({10, 10, 80, 60}, WHITE, {20, 0, 0, 0});
         },
         4800 - (4 - PI) * 100},
        {"radius too large",
         [&] {
             canvas.fill_round({10, 10, 80, 40}, WHITE, 99);
         },
         1600 + PI * 400},
        {"round frame",
         [&] {
             canvas.frame({10, 10, 80, 60}, WHITE, 4, 10);
         },
         4800 - 72 * 52 - (4 - PI) * 64},
        {"frame",
         [&] {
             canvas.frame({10, 10, 80, 60}, WHITE, 4);
         },
         4800 - 72 * 52},
        {"an L", [&] { canvas.fill_polygon(clockwise, WHITE); }, 1200},
        {"an L drawn the other way", [&] { canvas.fill_polygon(other_way, WHITE); }, 1200},
        {"a slanting line",
         [&] {
             canvas.line({10, 10}, {70, 90}, WHITE, 3);
         },
         303},
    };
    for (const Case& c : cases) {
        c.draw();
        EXPECT_NEAR(covered(canvas), c.area, c.area * 0.01 + 1) << c.what;
    }
}

TEST(Canvas, LinesAndFramesHitExactlyTheirPixels) {
    SoftwareCanvas canvas({12, 12});
    canvas.line({3, 5}, {9, 5}, WHITE);
    for (int x = 0; x < 12; ++x) EXPECT_EQ(canvas.pixels().row(5)[x] != 0, x >= 3 && x <= 9) << x;
    EXPECT_EQ(covered(canvas), 7);
    canvas.line({4, 4}, {4, 4}, WHITE);
    EXPECT_EQ(covered(canvas), 1);
    canvas.frame({2, 2, 6, 6}, WHITE);
    EXPECT_EQ(canvas.pixels().row(2)[2], to_pixel(WHITE));
    EXPECT_EQ(canvas.pixels().row(7)[7], to_pixel(WHITE));
    EXPECT_EQ(canvas.pixels().row(8)[8], 0u);
    EXPECT_EQ(covered(canvas), 20);
}

TEST(Canvas, ATranslucentLineIsNoDarkerWhereItTurns) {
    SoftwareCanvas canvas({100, 100});
    const PointF turns[] = {{10, 80}, {50, 20}, {55, 85}, {90, 10}, {20, 15}};
    canvas.lines(turns, {0, 0, 0, 100}, 9, true);
    for (const Pixel pixel : canvas.pixels().data) ASSERT_LE(pixel >> 24, 101u);
}

TEST(Canvas, TurnsScalesAndLeansPictures) {
    Pixels pixels({2, 2});
    pixels.row(0)[0] = to_pixel(WHITE);
    const Image corner{std::move(pixels)};
    struct Case {
        const char* what;
        Rect target;
        DrawOptions options;
        Point lit, dark;
    };
    for (const Case& c : {
             Case{"as it is", {4, 4, 2, 2}, {}, {4, 4}, {5, 5}},
             Case{"flipped", {4, 4, 2, 2}, {.flip_x = true}, {5, 4}, {4, 4}},
             Case{"upside down", {4, 4, 2, 2}, {.flip_y = true}, {4, 5}, {4, 4}},
             Case{"three times as large", {3, 3, 6, 6}, {}, {5, 5}, {6, 6}},
             Case{"large and flipped", {3, 3, 6, 6}, {.flip_x = true}, {6, 5}, {5, 5}},
             Case{"a quarter turn", {3, 3, 6, 6}, {.angle = 90}, {4, 7}, {4, 4}},
             Case{"flipped, then turned", {3, 3, 6, 6}, {.flip_x = true, .angle = 90}, {4, 4}, {4, 7}},
             Case{"leaning", {3, 3, 6, 6}, {.lean = {4, 0}}, {9, 3}, {3, 3}},
             Case{"over the edge", {-3, -3, 6, 6}, {.flip_x = true, .flip_y = true}, {2, 2}, {3, 3}},
         }) {
        SoftwareCanvas canvas({12, 12});
        canvas.draw(corner, c.target, c.options);
        EXPECT_EQ(canvas.pixels().row(c.lit.y)[c.lit.x], to_pixel(WHITE)) << c.what;
        EXPECT_EQ(canvas.pixels().row(c.dark.y)[c.dark.x], 0u) << c.what;
    }
}

TEST(Canvas, SkipsOnlyTheEmptyMarginsOfAScaledPicture) {
    SoftwareCanvas sprite({16, 16});
    sprite.fill({3, 5, 7, 6}, WHITE);
    sprite.fill({4, 6, 2, 2}, {255, 0, 0});
    const Image picture = sprite.take();
    for (const int side : {5, 15, 16, 17, 32, 61}) {
        for (const bool mirrored : {false, true}) {
            SoftwareCanvas drawn({side, side});
            drawn.draw(picture, drawn.area(), {.flip_x = mirrored});
            const Image wanted = flipped(scaled(picture, {side, side}), mirrored);
            EXPECT_EQ(drawn.pixels().data, SoftwareCanvas(wanted).pixels().data) << side << " " << mirrored;
        }
    }
}

TEST(Canvas, AWidePictureIsCopiedOnlyAsFarAsItIsOpaque) {
    Pixels pixels({600, 3});
    std::ranges::fill(pixels.data, to_pixel(WHITE));
    pixels.row(1)[599] = 0;
    SoftwareCanvas canvas({600, 3});
    canvas.clear({255, 0, 0});
    canvas.draw(Image(std::move(pixels)), Point{});
    EXPECT_EQ(std::ranges::count(canvas.pixels().data, to_pixel(WHITE)), 3 * 600 - 1);
    EXPECT_EQ(canvas.pixels().row(1)[599], to_pixel({255, 0, 0}));
}

TEST(Canvas, StaysWithinItsClipWhateverIsDrawn) {
    const Image picture = one_pixel(WHITE);
    constexpr float FAR = 3e9f, NOWHERE = std::numeric_limits<float>::quiet_NaN();
    SoftwareCanvas canvas({40, 30});
    {
        const Clip outer(canvas, {10, 10, 20, 10});
        const Clip inner(canvas, {0, 0, 15, 30});
        EXPECT_EQ(canvas.clip(), Rect(10, 10, 5, 10));
        canvas.fill({-5, -5, 100, 100}, WHITE);
        canvas.fill_circle({12, 12}, 30, WHITE);
        canvas.fill_circle({NOWHERE, 12}, 30, WHITE);
        canvas.line({-FAR, -FAR}, {FAR, FAR}, WHITE, 5);
        canvas.line({-FAR, 12.5f}, {FAR, 12.5f}, WHITE, FAR);
        const PointF odd[] = {{-FAR, 5}, {20, FAR}, {NOWHERE, 3}, {FAR, -FAR}};
        canvas.fill_polygon(odd, WHITE);
        canvas.lines(odd, WHITE, 3, true);
        canvas.arc({-100, -100, 300, 300}, -720, 720, WHITE, 90);
        canvas.frame({0, 0, 40, 30}, WHITE, 9, 12);
        for (const float angle : {0.0f, 33.0f}) {
            for (const bool smooth : {false, true}) {
                canvas.draw(picture, {-1000, -1000, 5000, 5000},
                            {.flip_x = true, .smooth = smooth, .angle = angle, .lean = {9, 3}});
            }
        }
    }
    EXPECT_EQ(canvas.clip(), canvas.area());
    for (int y = 0; y < 30; ++y) {
        for (int x = 0; x < 40; ++x) {
            const bool inside = x >= 10 && x < 15 && y >= 10 && y < 20;
            EXPECT_EQ(canvas.pixels().row(y)[x], inside ? to_pixel(WHITE) : 0) << x << ", " << y;
        }
    }
}

TEST(Canvas, KeepsWhatWasPutTogetherUntilItIsLongOutOfUse) {
    SoftwareCanvas canvas({10, 10});
    int made = 0;
    const auto ask = [&](int number) {
        return canvas.kept({"test", {number}}, [&] {
            ++made;
            SoftwareCanvas picture({1024, 1024});
            return picture.take();
        });
    };
    const std::uint64_t first = ask(0).id();
    EXPECT_EQ(ask(0).id(), first);
    EXPECT_EQ(made, 1);
    for (int i = 1; i < 40; ++i) ask(i);
    ask(0);
    EXPECT_EQ(made, 41) << "a bounded store forgets the oldest";
}

} // namespace
