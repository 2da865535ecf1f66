/*
 * Checks the darkness of the view against colours worked out in other ways. Single pixels are
 * compared with the same fills on a tiny canvas, and whole pictures with a slow sum over all
 * lamps. The last test watches the memory held and the images made. Each test sets up an
 * OpenCountry, begins on a map at a time of day and lets time pass before it draws. The sky that
 * begin returns belongs to the world, which the next begin replaces.
 */
#include "world/draw/night.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/settings.h"
#include "checkout.h"
#include "world/open_country.h"

namespace {

using namespace qm;

TEST(Night, IsAsDarkAsTheHourAndThePlace) {
    struct Case {
        const char* map;
        double time_of_day;
        int darkness;
        Rgba tint;
    };
    OpenCountry land;
    // At 32 pixels a tile this room is 640 by 384, larger than the small screen, so the checked
    // pixel lies on white ground.
    land.write_map("inn", {20, 12});
    land.screen = {320, 256};
    // At 0.25 the field has half of the full 215, cut to 107, and a warm tint besides. A cave is
    // dark even at noon, and the inn stays bright at midnight.
    for (const Case& c : {Case{"field", 0.25, 107, {137, 109, 84, 47}},
                          {"field", 0.9, 215, CLEAR},
                          {"field", 0.5, 0, CLEAR},
                          {"cave", 0.5, 245, CLEAR},
                          {"inn", 0, 0, CLEAR}}) {
        land.begin(c.map, c.time_of_day, {10, 6}, false);
        // The same fills in the same order round in the same way, so the pixels can be compared
        // exactly.
        SoftwareCanvas expected({1, 1});
        expected.clear(WHITE);
        expected.fill(expected.area(), {0, 0, 0, c.darkness});
        expected.fill(expected.area(), c.tint);
        EXPECT_EQ(land.picture().at(3, 3), expected.pixels().data[0]) << c.map << " " << c.time_of_day;
    }

    const Sky& sky = land.begin("cave", 0.5);
    // Lets the eyes settle in the dark first, so that the change to the bright field starts from a
    // known state.
    land.pass(10s);
    land.go_to("field", {5, 5});
    land.pass(700ms);
    EXPECT_NEAR(sky.daylight().night_strength(), 0.25, 0.001) << "the eyes need a moment";
}

// What is left of white ground at one pixel, reckoned light by light.
std::array<double, 3> slowly(const MapDocument& map, PointF at, const Sky& sky, int full_darkness) {
    const double strength = sky.daylight().night_strength();
    // Fades from the middle of the lamp's tile to nothing at its radius. With alpha 200 at full
    // night, a point halfway out gets 200 * 0.5^2.2, cut to 43.
    const auto shine = [&](int x, int y, int radius, int alpha) {
        const double far = std::hypot(at.x - (x * 32 + 16), at.y - (y * 32 + 16)) / radius;
        return far < 1 ? int(int(alpha * strength) * std::pow(1 - far, 2.2)) : 0;
    };
    int darkness = int(full_darkness * strength);
    // All lamps thin the darkness before any glow is laid on top. Where many overlap the sum drops
    // below zero, which is why it is held at 0 afterwards.
    for (const auto& [x, y, lamp] : map.lights()) {
        darkness -=
            shine(x, y, int(lamp.radius * 32 + sky.flicker().breath() * 0.5), std::min<int>(200, lamp.intensity));
    }
    std::array<double, 3> colour;
    colour.fill(255 - std::max(0, darkness));
    const auto blend = [&colour](Rgba over) {
        const double parts[] = {double(over.r), double(over.g), double(over.b)};
        for (std::size_t i = 0; i < 3; ++i) colour[i] += (parts[i] - colour[i]) * over.a / 255;
    };
    for (const auto& [x, y, lamp] : map.lights()) {
        Rgba glow(lamp.color, shine(x, y, int(lamp.radius * 32 * 1.1), std::clamp(lamp.intensity / 2, 35, 140)));
        // Warm colours are pushed towards orange: 255, 200, 100 becomes 255, 180, 35. Others keep
        // their colour.
        if (glow.r >= glow.g && glow.g >= glow.b) {
            glow = {std::min(255, int(glow.r * 1.05 + 8)), int(glow.g * 0.85 + 10), int(glow.b * 0.35), glow.a};
        }
        blend(glow);
    }
    blend(sky.daylight().tint(true));
    return colour;
}

// With the lamps of the game's own maps, of which many shine in from beyond the screen.
TEST(Night, LooksAsIfEachLightWereDrawnByItself) {
    struct Case {
        const char *lamps_of, *map;
        double time_of_day;
        Tile tile;
    };
    const Assets game(text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data"));
    OpenCountry land;
    land.profile.light_effects = true; // no fireflies
    for (const Case& c : {Case{"wendlemoor", "field", 0, {25, 14}},
                          {"wendlemoor", "field", 0.75, {25, 80}},
                          {"caveroute3", "cave", 0.5, {24, 18}}}) {
        json::object real = game.read_json(fmt::format("maps/{}.json", c.lamps_of)).as_object();
        // Only the lamps are taken over, on white ground of the same size, so their tiles still
        // fit.
        land.write_map(c.map, {int(int_or(real, "width", 0)), int(int_or(real, "height", 0))},
                       {{"light", real["light"]}});
        const Sky& sky = land.begin(c.map, c.time_of_day, c.tile, false);
        land.pass(200ms);
        const Image picture = land.picture();
        // The middle of the top left pixel, half a screen of 1280 by 768 away from the tile in the
        // centre.
        const PointF corner = middle_of(c.tile, {0.5f - 640, 0.5f - 384}, 32);
        double sum = 0, worst = 0, count = 0;
        // Every 13th pixel each way keeps the slow sum affordable; three is added because each
        // colour channel counts by itself.
        for (int y = 0; y < picture.height(); y += 13) {
            for (int x = 0; x < picture.width(); x += 13, count += 3) {
                const auto wanted = slowly(land.world->map().document(), corner + PointF{float(x), float(y)}, sky,
                                           land.world->map().nature().always_dark ? 245 : 215);
                const Rgba seen = to_rgba(picture.at(x, y));
                for (const double apart : {seen.r - wanted[0], seen.g - wanted[1], seen.b - wanted[2]}) {
                    sum += std::abs(apart) / 255;
                    worst = std::max(worst, std::abs(apart) / 255);
                }
            }
        }
        fmt::print("{} at {}: {:.2f} % apart, at most {:.2f} %\n", c.lamps_of, c.time_of_day, 100 * sum / count,
                   100 * worst);
        EXPECT_LT(sum / count, 0.01);
        // Shares of 255: a single channel may be off by about 20 steps, the average by about 2.5.
        EXPECT_LT(worst, 0.08);
    }
}

TEST(Night, KeepsLittleAndMakesNothingWhileTheViewStands) {
    OpenCountry land;
    json::array lamps(90, json::array(120, 0));
    // Ten rows of twelve lamps, nine tiles apart down and ten across, with radii up to 24. The
    // first has the largest radius an int can hold, which must not make the kept images grow with
    // it.
    for (std::size_t i = 0; i < 120; ++i) {
        const json::object lamp{{"radius", i == 0 ? INT32_MAX : 1 + i % 24}};
        lamps[i / 12 * 9].as_array()[i % 12 * 10] = lamp;
    }
    land.write_map("field", {120, 90}, {{"light", lamps}});
    land.weather("rain");
    land.begin("field", 0);
    SoftwareCanvas canvas(land.screen);
    const auto frame = [&] {
        land.pass(60ms);
        land.world->draw(canvas);
    };
    for (int stop = 0; stop < 6; ++stop) {
        land.go_to("field", {20 + stop % 3 * 40, 12 + stop / 3 * 40});
        frame();
        // The limit is six screens of pixels, whatever stop the view has come from.
        EXPECT_LT(land.frame.night().bytes(), 6 * canvas.pixels().data.size() * sizeof(Pixel));
    }
    for (int i = 0; i < 50; ++i) frame(); // what lies just out of sight
    const std::uint64_t made = Image::made();
    // Time goes on in these frames and the lamps flicker, yet no new image may be made for it.
    for (int i = 0; i < 10; ++i) frame();
    EXPECT_EQ(Image::made(), made);
}

} // namespace
