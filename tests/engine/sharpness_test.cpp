#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <random>

#include "base/log.h"
#include "engine/leaks_of_drivers.h"
#include "engine/window.h"

namespace qm {
namespace {

// The three ways from a frame to the window: displays of engine/display.h, and what this machine must have for them.
struct Way {
    const char *name, *driver;
    bool opengl, without_card;
};
void PrintTo(const Way& way, std::ostream* out) { *out << way.name; }

constexpr Size FRAME{64, 48};

// The hardest picture to keep sharp: each pixel black or white by chance.
Image noise() {
    std::mt19937 random(5);
    Pixels pixels(FRAME);
    for (Pixel& pixel : pixels.data) pixel = to_pixel(random() % 2 == 0 ? Rgba(BLACK) : Rgba(WHITE));
    return Image(std::move(pixels));
}

struct Part {
    int pixel;
    double share;
};
// What a window's pixel shows of the frame along one axis: one pixel, or two where they meet within it.
std::array<Part, 2> parts(int at, int from, int to) {
    const int step = std::max(1, int(std::ceil(double(to) / from)));
    const double middle = (at + 0.5) * from * step / to - 0.5, left = std::floor(middle);
    const auto pixel = [&](double fine) { return int(std::clamp(fine, 0.0, from * step - 1.0)) / step; };
    return {Part{pixel(left), 1 - (middle - left)}, Part{pixel(left + 1), middle - left}};
}

double expected(const Image& frame, const Rect& area, Point at) {
    double sum = 0;
    for (const Part& y : parts(at.y - area.y, frame.height(), area.h)) {
        for (const Part& x : parts(at.x - area.x, frame.width(), area.w)) {
            sum += (frame.at(x.pixel, y.pixel) & 255) * x.share * y.share;
        }
    }
    return sum;
}

class Sharpness : public testing::TestWithParam<Way> {
    LeaksOfDrivers unchecked;
};

TEST_P(Sharpness, EachPixelIsWhatTheScalingSaysAndNoMoreBlurred) {
    const Way& way = GetParam();
    setenv("SDL_VIDEODRIVER", way.driver, 1);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 0);
    const Image frame = noise();
    struct Case {
        Size size;
        ScaleMode mode = ScaleMode::stretch;
    };
    for (const auto& [size, mode] :
         {Case{{64, 48}}, Case{{96, 68}}, Case{{131, 96}}, Case{{150, 200}}, Case{{200, 40}}, Case{{50, 30}},
          Case{{140, 120}, ScaleMode::whole}, Case{{50, 30}, ScaleMode::whole}}) {
        set_log_sink([](std::string_view) {});
        Window window({.logical = FRAME,
                       .window = size,
                       .scale_mode = mode,
                       .opengl = way.opengl,
                       .opengl_without_card = way.without_card,
                       .vsync = false});
        set_log_sink({});
        const bool has_texture = SDL_GetRenderer(SDL_GL_GetCurrentWindow()) != nullptr;
        if (window.uses_opengl() != way.opengl || has_texture != (way.without_card && !way.opengl)) {
            GTEST_SKIP() << "no OpenGL here";
        }
        window.canvas().draw(frame, {0, 0});
        const Image shown = window.present_and_capture();
        ASSERT_EQ(shown.size(), size);
        const Rect area = window.viewport().area();
        double worst = 0;
        Point where;
        for (int y = 0; y < size.h; ++y) {
            for (int x = 0; x < size.w; ++x) {
                const double wanted = area.contains({x, y}) ? expected(frame, area, {x, y}) : 0;
                const double error = std::abs(wanted - (shown.at(x, y) & 255));
                if (error > worst) worst = error, where = {x, y};
            }
        }
        EXPECT_LE(worst, 4) << size.w << " x " << size.h << (mode == ScaleMode::whole ? " by whole steps" : "")
                            << ", at " << where.x << ", " << where.y;
    }
}

INSTANTIATE_TEST_SUITE_P(Where, Sharpness,
                         testing::Values(Way{"TheCardDraws", "offscreen", true, true},
                                         Way{"TheCardScales", "offscreen", false, true},
                                         Way{"ThereIsNoCard", "dummy", false, false}),
                         [](const auto& way) { return way.param.name; });

} // namespace
} // namespace qm
