/*
 * Compares the OpenGL canvas with the software one, which serves as the model, and checks how
 * textures, batches and lost graphics state are handled. Tests open a window through the fixture,
 * are mostly skipped where there is no OpenGL, and then draw, present and read back the pixels.
 * Some call OpenGL directly to damage textures or the shader behind the canvas's back, which works
 * because the window's context is current.
 */
#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/log.h"
#include "engine/gl/gl_canvas.h"
#include "engine/leaks_of_drivers.h"
#include "engine/shadow.h"
#include "engine/software/software_canvas.h"
#include "engine/window.h"

namespace {

using namespace qm;

constexpr Size SMALL{320, 200};

// SDL draws through OpenGL without a screen, where the machine has a software renderer for it.
class OpenGl : public testing::Test {
protected:
    void SetUp() override {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        // The 0 keeps a value already set outside, while the driver above is put back before each
        // test, since one test changes it.
        setenv("LIBGL_ALWAYS_SOFTWARE", "1", 0);
    }
    void TearDown() override { unsetenv("QM_GL_MAX_TEXTURES"); }

    // Nothing when this machine has no OpenGL at all.
    std::unique_ptr<Window> open(Size size = SMALL, bool without_card = true) {
        // Listens while the window opens, so that a skipped test can name the reason. It is taken
        // off again because it holds this fixture.
        set_log_sink([this](std::string_view line) { log.emplace_back(line); });
        auto window = std::make_unique<Window>(WindowOptions{.logical = SMALL,
                                                             .window = size,
                                                             .scale_mode = ScaleMode::whole,
                                                             .opengl_without_card = without_card,
                                                             .vsync = false});
        set_log_sink({});
        return window->uses_opengl() ? std::move(window) : nullptr;
    }

    LeaksOfDrivers unchecked;
    std::vector<std::string> log;
};

// Throws std::bad_cast on a software canvas, so it is called after NEED_OPENGL.
GlCanvas& gl(Window& window) { return dynamic_cast<GlCanvas&>(window.canvas()); }

// A macro, because GTEST_SKIP returns from the function it stands in, and that has to be the test
// itself.
#define NEED_OPENGL(window) \
    if (!window) GTEST_SKIP() << "no OpenGL here: " << (log.empty() ? "" : log.front())

Image checked(Size size, int seed) {
    Pixels pixels(size);
    for (int y = 0; y < size.h; ++y) {
        for (int x = 0; x < size.w; ++x) {
            // The alpha takes the values 0, 127 and 254 in squares of 4 pixels, so gaps, half
            // cover and nearly full cover are compared. The seed sets the blue.
            pixels.row(y)[x] = to_pixel({x * 40 % 256, y * 30 % 256, seed % 256, (x / 4 + y / 4) % 3 * 127});
        }
    }
    return Image(std::move(pixels));
}

Image one_colour(Size size, Rgba colour) {
    SoftwareCanvas canvas(size);
    canvas.clear(colour);
    return canvas.take();
}

void draw_everything(Canvas& canvas, const Image& sheet) {
    canvas.clear({60, 90, 60});
    const Image part = sheet.part({8, 4, 24, 24});
    int x = 2;
    for (const DrawOptions& options : {DrawOptions{},
                                       {.flip_x = true},
                                       {.flip_y = true},
                                       {.alpha = 90},
                                       {.tint = {255, 100, 0}},
                                       {.tint = {10, 200, 255}, .silhouette = true},
                                       {.angle = 90},
                                       {.smooth = true, .angle = 20},
                                       {.lean = {6, 0}}}) {
        canvas.draw(part, {x, 4}, options);
        canvas.draw(part, Rect(x, 36, 32, 40), options);
        x += 35;
    }
    x = 2;
    for (const Blend blend :
         {Blend::alpha, Blend::add_rgb, Blend::add_rgba, Blend::multiply_rgb, Blend::multiply_rgba, Blend::max_rgb}) {
        canvas.draw(part, {x, 84}, {.blend = blend});
        canvas.fill({x, 110, 24, 10}, {100, 50, 200, 100}, blend);
        // Black adds nothing to the colours and 255 fills up the alpha, so what the blends did to
        // the colours can be compared.
        canvas.fill({x, 84, 24, 36}, {0, 0, 0, 255}, Blend::add_rgba); // whatever became transparent
        x += 30;
    }
    // Two in a row, which share one texture.
    for (const DrawOptions& options : {DrawOptions{.blend = Blend::add_rgb}, {.alpha = 200, .flip_x = true}}) {
        // The contents differ, the part starting at 182 % 7 = 0 and then at 212 % 7 = 2, so the
        // first layer must reach the canvas before its texture is used again.
        canvas.draw_layer({24, 18}, {x, 84, 24, 36}, options, [&](Canvas& layer) {
            layer.draw(part, Point{x % 7, 0});
        });
        x += 30;
    }
    Plane darkness;
    // 61 bytes a row are no multiple of 4, the row alignment OpenGL assumes by default, so rows
    // read wrongly would slant the darkness.
    darkness.reset({61, 30}, 0);
    for (std::size_t i = 0; i < darkness.data.size(); ++i) darkness.data[i] = std::uint8_t(i % 61 * 4);
    canvas.darken(darkness, {x, 84}, 230);
    // What follows is cut to x 4 to 303 and y 124 to 193, so the round box loses its left edge and
    // the polygon its foot.
    const Clip clip(canvas, {4, 124, 300, 70});
    canvas.fill_round({0, 126, 60, 40}, {255, 255, 255, 120}, 12);
    canvas.frame({70, 126, 60, 40}, {255, 200, 0}, 3, 10);
    canvas.circle({160, 146}, 20, {0, 0, 0, 128}, 4);
    const PointF turns[] = {{190, 130}, {230, 185}, {232, 128}, {290, 180}};
    canvas.lines(turns, {255, 255, 255, 100}, 7);
    const PointF bend[] = {{10, 170}, {60, 170}, {60, 180}, {20, 180}, {20, 220}, {10, 220}};
    canvas.fill_polygon(bend, {0, 100, 255, 130});
}

void expect_alike(const Image& one, const Image& other, const char* what) {
    ASSERT_EQ(one.size(), other.size());
    double difference = 0;
    int clearly_other = 0;
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            int worst = 0;
            for (const int shift : {0, 8, 16, 24}) {
                const int d = std::abs(int(one.at(x, y) >> shift & 255) - int(other.at(x, y) >> shift & 255));
                difference += d;
                worst = std::max(worst, d);
            }
            clearly_other += worst > 64;
        }
    }
    EXPECT_LT(difference / (4.0 * one.width() * one.height() * 255), 0.005) << what;
    // The mean alone would miss a small wrong spot. At 320 x 200 it allows a sum of 326,400, while
    // 120 pixels wrong in full make just 122,400.
    EXPECT_LT(clearly_other, 120) << what << ": only at the edges of what is turned";
}

// As some drivers do while the machine sleeps.
void spoil_all_textures() {
    // Must hold at least as many pixels as the largest texture met, since OpenGL reads width times
    // height of them from here.
    const std::vector<Pixel> rubbish(2048 * 2048, 0xFFFF00FF);
    for (unsigned texture = 1; texture < 1'000; ++texture) {
        if (!glIsTexture(texture)) continue;
        Size size;
        glBindTexture(GL_TEXTURE_2D, texture);
        glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &size.w);
        glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &size.h);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, size.w, size.h, GL_RGBA, GL_UNSIGNED_BYTE, rubbish.data());
    }
}

TEST_F(OpenGl, ANewSizeBringsBackWhatTheGraphicsMemoryHasLost) {
    const auto window = open();
    NEED_OPENGL(window);
    const Image small = checked({64, 32}, 50), large = checked({300, 32}, 90);
    const auto draw = [&](Canvas& canvas) {
        draw_everything(canvas, small);
        canvas.draw(large, {0, 160});
    };
    SoftwareCanvas software(SMALL);
    draw(software);
    draw(window->canvas());
    window->present();
    spoil_all_textures();
    // The size is the same as before, yet this call must make the canvas upload again. The
    // pictures are unchanged, so drawing them would otherwise reuse the spoilt textures.
    window->set_logical_size(SMALL);
    draw(window->canvas());
    expect_alike(software.read(), window->canvas().read(), "after a sleep");
}

TEST_F(OpenGl, LooksLikeSoftwareAlsoWhenTheShaderIsLost) {
    const auto window = open();
    NEED_OPENGL(window);
    const Image sheet = checked({64, 32}, 50);
    SoftwareCanvas software(SMALL);
    draw_everything(software, sheet);
    draw_everything(window->canvas(), sheet);
    expect_alike(software.read(), window->canvas().read(), "with a shader");

    ASSERT_TRUE(gl(*window).batch().has_shader());
    set_log_sink([this](std::string_view line) { log.emplace_back(line); });
    int program = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    // OpenGL just marks a program that is in use and deletes it once it no longer is. Three frames
    // follow, but the loss may be logged once.
    glDeleteProgram(unsigned(program));
    for (int frame = 0; frame < 3; ++frame) window->present();
    set_log_sink({});
    ASSERT_EQ(log.size(), 1u);
    EXPECT_TRUE(log[0].starts_with("[GL][SHADER][WARN] ")) << log[0];
    draw_everything(window->canvas(), sheet);
    expect_alike(software.read(), window->canvas().read(), "without");
}

TEST_F(OpenGl, ShowsTheFrameUprightBetweenBars) {
    const auto window = open({700, 500});
    NEED_OPENGL(window);
    window->canvas().clear({0, 0, 255});
    window->canvas().fill({0, 0, 10, 10}, {255, 0, 0});
    // 700 x 500 holds 320 x 200 twice, as 640 x 400, which leaves bars of 30 and 50. The red
    // square covers 30 to 49 across and 50 to 69 down, and lies at the top when the frame is
    // upright.
    const Image shown = window->present_and_capture();
    ASSERT_EQ(shown.size(), (Size{700, 500}));
    EXPECT_EQ(shown.at(29, 60), to_pixel(BLACK));
    EXPECT_EQ(shown.at(30, 50), to_pixel({255, 0, 0}));
    EXPECT_EQ(shown.at(50, 70), to_pixel({0, 0, 255}));
    EXPECT_EQ(shown.at(669, 449), to_pixel({0, 0, 255}));
    EXPECT_EQ(shown.at(669, 450), to_pixel(BLACK));
}

TEST_F(OpenGl, SendsABusySceneInOnePiece) {
    const auto window = open();
    NEED_OPENGL(window);
    GlCanvas& canvas = gl(*window);
    std::vector<Image> frames, names;
    for (int i = 0; i < 40; ++i) {
        frames.push_back(checked({128, 256}, i).part({64, 64, 64, 64}));
        names.push_back(checked({50 + i, 14}, i));
    }
    canvas.clear();
    for (const char* frame : {"first", "second"}) {
        const std::uint64_t sent = canvas.batch().sent(), uploads = canvas.textures().uploads();
        for (int i = 0; i < 2000; ++i) {
            const Image& figure = frames[std::size_t(i) % 40];
            const Point at{i * 7 % 300, i % 180};
            draw_shadow(canvas, figure, at);
            canvas.draw(figure, at, {.flip_x = i % 2 == 0});
            canvas.draw(names[std::size_t(i) % 40], at, {.tint = {255, 255, 0}});
            canvas.fill({at.x, at.y, i % 32, 3}, {200, 0, 0, 180});
        }
        window->present();
        // 8,000 drawings go out at once, so shadows, mirrored and tinted pictures and plain fills
        // must not break the batch. The 40 figures and 40 names are uploaded in the first frame
        // and reused in the second.
        EXPECT_EQ(canvas.batch().sent() - sent, 1u) << frame;
        EXPECT_EQ(canvas.textures().uploads() - uploads, frame == std::string_view("first") ? 80u : 0u);
    }
    EXPECT_EQ(canvas.textures().count(), 1u);
}

TEST_F(OpenGl, KeepsTexturesWithinTheirLimits) {
    const auto window = open();
    NEED_OPENGL(window);
    const GlTextures& textures = gl(*window).textures();
    const Image lasting = one_colour({300, 10}, {9, 8, 7});
    for (int i = 0; i < 3000; ++i) {
        window->canvas().draw(checked({260, 8}, i), {0, 0});
        window->canvas().draw(lasting, {0, 100});
        if (i % 100 == 0) window->present();
    }
    EXPECT_EQ(textures.count(), 2048u);
    // 3,000 passing pictures and the lasting one make 3,001 uploads. More would mean that the
    // lasting one was dropped and sent again.
    EXPECT_EQ(textures.uploads(), 3001u) << "what is in use stays";
    EXPECT_EQ(window->canvas().read().at(5, 105), to_pixel({9, 8, 7}));
    // 80 pictures of 4 MiB each would take 320 MiB, so some must give way even without a new
    // frame.
    for (int i = 0; i < 80; ++i) window->canvas().draw(Image(Pixels({1024, 1024})), {0, 0});
    EXPECT_LE(textures.bytes(), 256 << 20);
    for (int i = 0; i < 300; ++i) window->present();
    EXPECT_EQ(textures.count(), 0u) << textures.figures() << " out of use for long";
}

// More than all shared textures hold, in one frame and over several.
TEST_F(OpenGl, ShowsEachOfManySmallPictures) {
    const auto window = open();
    NEED_OPENGL(window);
    Canvas& canvas = window->canvas();
    // 300 numbers do not fit into one channel, so green takes the rest: 299 becomes red 43, green
    // 1.
    const auto colour = [](int i) { return Rgba(i % 256, i / 256, 99); };
    std::vector<Image> pictures;
    for (int i = 0; i < 300; ++i) pictures.push_back(one_colour({256, 256}, colour(i)));
    for (const int each_frame : {300, 40}) {
        for (int i = 0; i < 300; ++i) {
            // One pixel for each picture, in row 6 in the first round and row 5 in the second, so
            // an old pixel cannot pass for a new one. A texture filled anew while drawings from it
            // still wait would show as a wrong colour.
            canvas.draw(pictures[std::size_t(i)], Rect{i, each_frame % 7, 1, 1});
            if (i % each_frame == each_frame - 1) window->present();
        }
        const Image shown = canvas.read();
        int wrong = 0;
        for (int i = 0; i < 300; ++i) wrong += shown.at(i, each_frame % 7) != to_pixel(colour(i));
        EXPECT_EQ(wrong, 0) << each_frame << " in each frame";
    }
    EXPECT_LE(gl(*window).textures().bytes(), 256 << 20);
}

TEST_F(OpenGl, GivesWayToSoftwareWithOneWarning) {
    struct Case {
        const char *reason, *driver, *most_textures;
        bool without_card;
    };
    // Each case must end in a window without OpenGL and one line of log. The test is not skipped
    // where OpenGL is absent, since giving way is what it expects.
    for (const auto& [reason, driver, most_textures, without_card] :
         {Case{"no driver", "dummy", "", true}, Case{"a setting that is no number", "offscreen", "many", true},
          Case{"no graphics card", "offscreen", "", false}}) {
        setenv("SDL_VIDEODRIVER", driver, 1);
        setenv("QM_GL_MAX_TEXTURES", most_textures, 1);
        log.clear();
        EXPECT_EQ(open(SMALL, without_card), nullptr) << reason;
        ASSERT_EQ(log.size(), 1u) << reason;
        EXPECT_TRUE(log[0].starts_with("[GL][WARN] ")) << log[0];
    }
}

} // namespace
