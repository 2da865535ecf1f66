// With QM_PHOTOGRAPHS naming a folder, the pictures are written there to be looked at.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/files.h"
#include "base/settings.h"
#include "checkout.h"
#include "engine/leaks_of_drivers.h"
#include "engine/window.h"
#include "world/under_the_sky.h"

namespace {

using namespace qm;

// On average, from 0 to 1.
double difference(const Image& a, const Image& b) {
    double sum = 0, count = 0;
    for (int y = 0; y < a.height(); y += 3) {
        for (int x = 0; x < a.width(); x += 3, count += 3) {
            const Rgba p = to_rgba(a.at(x, y)), q = to_rgba(b.at(x, y));
            sum += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b);
        }
    }
    return sum / count / 255;
}

TEST(SkyPictures, LookAlikeInSoftwareAndThroughOpenGl) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 0);
    [[maybe_unused]] LeaksOfDrivers unchecked;
    Window window({.logical = UnderTheSky::SCREEN, .opengl_without_card = true, .vsync = false});
    if (!window.uses_opengl()) GTEST_SKIP() << "no OpenGL here";

    const Assets assets(text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data"));
    const std::string folder = text_setting("QM_PHOTOGRAPHS", "");
    const std::pair<std::string, Outing> scenes[] = {
        {"midnight", {"wendlemoor", 0, "snow", Outing::everything, "winter", 1, Tile{25, 21}}},
        {"dawn", {"wendlemoor", 0.245, "none", Outing::lanterns, "spring", 1, Tile{25, 21}}},
        {"storm", {"wendlemoor", 0.5, "rain", Outing::plain, "summer", 1, Tile{25, 40}}},
        {"fireflies", {"forest", 0.9, "none", Outing::lanterns, "summer", 1}},
        {"cave", {"caveroute3", 0.5, "none", Outing::everything, "summer", 8}},
    };
    for (const auto& [name, outing] : scenes) {
        UnderTheSky client(assets, outing);
        for (int i = 0; i < 1600 && !client.sky().lightning().strike(); ++i) client.pass();
        if (name == "storm") {
            ASSERT_TRUE(client.sky().lightning().strike());
            client.pass(100ms);
        }
        SoftwareCanvas canvas(UnderTheSky::SCREEN);
        client.world().draw(canvas);
        client.world().draw(window.canvas());
        const Image software = canvas.take(), opengl = window.canvas().read();
        window.present();
        const double apart = difference(software, opengl);
        fmt::print("{}: {:.2f} % apart\n", name, 100 * apart);
        EXPECT_LT(apart, 0.02) << name;
        if (folder.empty()) continue;
        write_atomically(fs::path(folder) / (name + ".png"), encode_png(software));
        write_atomically(fs::path(folder) / (name + "_gl.png"), encode_png(opengl));
    }
}

} // namespace
