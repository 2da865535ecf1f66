#include "world/sky/sky.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "base/temp_folder.h"
#include "engine/sound/audio.h"
#include "world/open_country.h"
#include "world/sky/forecast.h"

namespace {

using namespace qm;

TEST(Sky, TheClockCatchesUpInStepsAndNeverGoesBack) {
    OpenCountry land;
    const Sky& sky = land.begin("field", 0.5);
    const auto after = [&](int told) {
        land.hear(fmt::format(R"({{"type": "world_time_update", "time": {}}})", told));
        land.world->update(land.now, land.screen);
        return std::lround(sky.daylight().time_of_day() * 86400);
    };
    EXPECT_EQ(after(43204), 43200);
    EXPECT_EQ(after(43500), 43320);
    EXPECT_EQ(after(43500), 43440);
    EXPECT_EQ(after(43500), 43500);
    EXPECT_EQ(after(43400), 43500);
    EXPECT_EQ(after(43500 - 13 * 3600), 43620) << "13 hours behind is 11 ahead";
}

TEST(Sky, TheFirstHourOfAConnectionIsTakenAsItIs) {
    const Tick now = Tick() + 1h;
    WorldMirror mirror;
    mirror.start_with({30'000, now});
    Daylight daylight;
    daylight.set(*mirror.clock());
    for (const int told : {0, 60'000}) {
        mirror.read_clock({{"time", told}}, now);
        daylight.hear(*mirror.clock());
        daylight.update(now, {});
        EXPECT_DOUBLE_EQ(daylight.time_of_day(), told / 86400.0);
        mirror.start_anew();
    }
}

TEST(Sky, WhoStepsOutOfTheInnStandsInSnowThatNeverThins) {
    OpenCountry land;
    land.weather("snow");
    const Sky& sky = land.begin("inn", 0, {4, 2});
    land.pass(1s);
    EXPECT_TRUE(sky.weather().particles().empty());

    land.go_to("field", {30, 22});
    land.pass(2s);
    const Rect view = centred(land.screen, {30 * 32 + 16, 22 * 32 + 16});
    for (int i = 0; i < 600; ++i) {
        const auto seen = std::ranges::count_if(sky.weather().particles(), [&](const WeatherSystem::Particle& flake) {
            return view.contains({int(flake.at.x), int(flake.at.y)});
        });
        ASSERT_GE(seen, 130) << "after " << i << " tenths of a second";
        land.pass(100ms);
    }
    EXPECT_GT(sky.weather().mounds().size(), 1000u);
    EXPECT_LE(sky.weather().mounds().size(), 2200u);

    land.go_to("forest", {30, 22});
    land.pass(16ms);
    EXPECT_LT(sky.weather().mounds().size(), 3u);
}

TEST(Sky, TheMachineSaysHowMuchRainFalls) {
    OpenCountry land;
    land.weather("rain");
    for (const auto& [opengl, phone, drops] : {std::tuple{false, false, 255}, {true, false, 170}, {true, true, 120}}) {
        land.profile.opengl = opengl;
        land.profile.phone = phone;
        const Sky& sky = land.begin("field", 0.5);
        for (int frame = 0; frame < 200; ++frame) land.pass(16ms);
        EXPECT_NEAR(double(sky.weather().particles().size()), drops, 10);
    }
}

TEST(Sky, SnowLiesOnRoofsAndIsHiddenUnderEverythingElse) {
    OpenCountry land;
    const auto stripe = [](std::size_t from, std::size_t to) {
        json::array row(to, 0);
        std::fill(row.begin() + from, row.end(), json::object{{"tileset", "white.png"}, {"index", 0}});
        return json::array(24, row);
    };
    land.write_map("field", {40, 24}, {{"object3", stripe(0, 20)}, {"object5", stripe(10, 30)}});
    land.weather("snow");
    const Sky& sky = land.begin("field", 0.5, {35, 12});
    land.pass(10s);
    ASSERT_GT(sky.weather().mounds().size(), 300u);
    for (const WeatherSystem::Mound& mound : sky.weather().mounds()) {
        const int column = int(mound.at.x) / 32;
        EXPECT_EQ(mound.layer, column >= 10 && column < 30 ? PictureLayer::object5 : PictureLayer::ground);
        EXPECT_EQ(mound.hidden, column < 10);
    }
}

TEST(Sky, CloudsGoAsFarAtAnyFrameRate) {
    const auto way_at = [](int frames_a_second) {
        Random random(3);
        const WeatherSystem clear({}, random);
        LiveWind wind(random);
        Clouds clouds({{200, 80}}, 8);
        double start = 0;
        for (int frame = 0; frame <= 10 * frames_a_second; ++frame) {
            const double ms = 1000.0 / frames_a_second;
            const SkyStep step{frame * ms, frame ? ms : 0, {-2000, 0, 6000, 800}, {2000, 800}, random};
            wind.update(step, clear, false, "field");
            clouds.update(step, wind.wind().direction, wind.cloud_pace(step.seconds()));
            if (frame == 0) start = clouds.all().front().x;
        }
        return clouds.all().front().x - start;
    };
    const double usual = way_at(60);
    EXPECT_GT(std::abs(usual), 50);
    EXPECT_NEAR(way_at(30), usual, 2);
    EXPECT_NEAR(way_at(240), usual, 2);
}

TEST(Sky, FirefliesComeOutInDryDarkness) {
    struct Case {
        const char *map, *mode;
        double time_of_day;
        bool out;
    };
    OpenCountry land;
    for (const Case& c : {Case{"forest", "none", 0.9, true},
                          {"forest", "none", 0.75, false},
                          {"forest", "rain", 0.9, false},
                          {"field", "none", 0.9, false},
                          {"cave", "rain", 0.5, true}}) {
        land.weather(c.mode);
        const Sky& sky = land.begin(c.map, c.time_of_day);
        land.pass(5s);
        EXPECT_EQ(sky.fireflies().all().size(), c.out ? 10u : 0u) << c.map << " " << c.mode << " " << c.time_of_day;
    }
}

// Knows what is heard.
struct Ears final : Mixer {
    std::string description() const override { return "ears"; }
    void play_music(const File&, double, const Entry&) override {}
    Duration music_place() const override { return {}; }
    void stop_music(Duration) override {}
    bool music_plays() const override { return false; }
    void set_music_volume(double) override {}
    std::shared_ptr<const Sound> decode(const std::string&) override { return std::make_shared<Sound>(); }
    void play(const std::shared_ptr<const Sound>&, double) override { ++thunders; }
    void play_ambient(const std::shared_ptr<const Sound>&, double, bool) override { rain = true; }
    void stop_ambient(Duration) override { rain = false; }
    bool ambient_plays() const override { return rain; }
    void set_ambient_volume(double) override {}

    bool rain = false;
    int thunders = 0;
};

TEST(Sky, AStormIsHeardOutdoorsAndOnlyByWhoPlays) {
    const test::TempFolder folder;
    for (const char* name : {"rain", "thunder1", "thunder2", "thunder3"})
        folder.write(fmt::format("in/sounds/{}.ogg", name), name);
    write_asset_pack(folder / "in", folder / "assets.pak", "pass");
    const Assets sounds({}, std::make_shared<AssetPack>(folder / "assets.pak", "pass"));
    auto mixer = std::make_unique<Ears>();
    const Ears& ears = *mixer;
    AudioManager audio(sounds, Loudspeakers(std::move(mixer)));
    OpenCountry land;
    land.audio = &audio;
    land.weather("rain", true);
    const auto until_a_flash = [&land] {
        for (int frame = 0; frame < 1700 && !land.world->sky().lightning().strike(); ++frame) land.pass(16ms);
        return land.world->sky().lightning().strike().has_value();
    };

    land.begin("field", 0, {30, 22}, false);
    ASSERT_TRUE(until_a_flash());
    land.pass(1s);
    EXPECT_FALSE(ears.rain || ears.thunders > 0) << "behind the form";

    land.begin("field", 0);
    for (int flash = 0; flash < 5; ++flash) {
        ASSERT_TRUE(until_a_flash());
        land.pass(249ms);
        EXPECT_EQ(ears.thunders, flash);
        land.pass(451ms);
        EXPECT_EQ(ears.thunders, flash + 1);
    }
    EXPECT_TRUE(ears.rain);
    land.go_to("inn", {4, 2});
    EXPECT_FALSE(until_a_flash());
    EXPECT_FALSE(ears.rain);
    land.go_to("field", {4, 2});
    land.pass(16ms);
    EXPECT_TRUE(ears.rain);
    land.world.reset();
    EXPECT_FALSE(ears.rain);
}

TEST(Sky, RainDullsTheDayWithinSecondsAndAtOnceForWhoStepsOut) {
    OpenCountry land;
    land.screen = {320, 256};
    const auto brightness = [&land] { return to_rgba(land.picture().at(3, 3)).g; };
    const Sky& sky = land.begin("field", 0.5);
    EXPECT_EQ(brightness(), 255);
    land.weather("rain");
    land.pass(2s);
    EXPECT_NEAR(sky.gloom(), 0.5, 0.05);
    land.pass(3s);
    EXPECT_EQ(sky.gloom(), 1);
    EXPECT_LT(brightness(), 200);

    land.go_to("inn", {4, 2});
    land.pass(16ms);
    EXPECT_EQ(sky.gloom(), 0) << "under a roof";
    land.go_to("field", {30, 22});
    land.pass(16ms);
    EXPECT_EQ(sky.gloom(), 1);

    land.profile.phone = true;
    land.weather("none");
    const Sky& on_a_phone = land.begin("field", 0.5);
    land.pass(5s);
    EXPECT_EQ(on_a_phone.weather().mode(), Precipitation::rain);
    EXPECT_EQ(on_a_phone.gloom(), 0) << "the sky is clear";
}

TEST(Sky, PuddlesAndChimneysAreFoundByTheirTiles) {
    EXPECT_EQ(puddle_seed(" Cont1"), 2012210219u);
    const auto cell = [](const char* tileset, int index) {
        return json::object{{"tileset", tileset}, {"index", index}};
    };
    const json::array chimneys{cell("tiles/tileset.png", 316), cell("Tileset.png", 581)};
    const MapDocument map(
        write_json(json::object{{"width", 12},
                                {"height", 1},
                                {"ground", json::array(1, json::array(12, cell("tiles/tileset.png", 179)))},
                                {"object1", json::array(1, chimneys)},
                                {"object8", json::array(1, chimneys)}}));
    const MapSpots spots(map, "cont1");
    EXPECT_EQ(spots.chimneys, (std::vector<Point>{{1, 0}}));
    std::vector<std::pair<int, int>> puddles;
    for (const MapSpots::Puddle& puddle : spots.puddles) puddles.emplace_back(puddle.tile.x, puddle.picture.index);
    EXPECT_EQ(puddles, (std::vector<std::pair<int, int>>{{0, 205}, {1, 205}, {2, 207}, {4, 204}, {6, 205}}));
}

TEST(Sky, NonsenseAndMissingPicturesPassWithoutAWord) {
    OpenCountry land;
    land.screen = {320, 256};
    const json::array chimney{json::object{{"tileset", "tileset.png"}, {"index", 316}}};
    land.write_map("field", {10, 8}, {{"object5", json::array(4, chimney)}});
    land.weather("rain");
    const Sky& sky = land.begin("field", 0, {5, 4});
    land.picture();
    land.me->look.aura_enabled = true;
    land.me->look.aura_style = "green";
    land.me->look.premium_selected_familiar = "../unknown";
    land.world->update(land.now, land.screen); // this data has no body for her either, which is said once

    std::vector<std::string> log;
    set_log_sink([&log](std::string_view line) { log.emplace_back(line); });
    land.hear(R"({"type": "weather_state", "mode": 5, "season": null, "forecast": "x"})");
    for (int frame = 0; frame < 5; ++frame) {
        land.pass(16ms);
        land.picture();
    }
    set_log_sink({});
    EXPECT_EQ(log, std::vector<std::string>());
    EXPECT_EQ(sky.weather().mode(), Precipitation::none);
    EXPECT_EQ(sky.season(), "spring");
    EXPECT_TRUE(sky.clouds().all().empty());
}

TEST(Sky, TheForecastCountsDown) {
    const Tick heard = Tick() + 1h;
    WeatherReport report{.forecast = {{"rain", 130s, true}, {"storm", 69'999ms, true}, {"sun", 10'900ms}},
                         .heard = heard};
    EXPECT_EQ(forecast_summary(report, heard + 10s),
              (std::vector<std::string>{"rain + thunder for ~2m", "thunderstorm for ~59s", "sun for soon"}));

    const WallTime begun = WallTime() + 1000h;
    report.last_season = report.next_season = begun;
    EXPECT_FALSE(season_progress(report, begun));
    report.next_season = begun + 2h;
    EXPECT_EQ(season_progress(report, begun + 30min)->done, 0.25);
    EXPECT_EQ(season_progress(report, begun + 30min)->left, 90min);
    EXPECT_EQ(season_progress(report, begun + 3h)->done, 1);
    EXPECT_EQ(season_progress(report, begun + 3h)->left, 0s);
}

} // namespace
