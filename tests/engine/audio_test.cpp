#include "engine/sound/audio.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

#include "base/assets.h"
#include "base/log.h"
#include "base/temp_folder.h"
#include "engine/noted_mixer.h"

namespace {

using namespace qm;
using testing::ElementsAre;
using testing::IsEmpty;

class Audio : public testing::Test {
protected:
    Audio() {
        set_log_sink([this](std::string_view line) { log.emplace_back(line); });
    }
    ~Audio() override { set_log_sink({}); }

    void pack(std::initializer_list<std::string_view> names) {
        for (const std::string_view name : names) folder.write(fmt::format("packed/sounds/{}", name), name);
        folder.write("packed/sounds/broken.ogg", "damaged");
        write_asset_pack(folder / "packed", folder / "assets.pak", "pass");
        assets = Assets(folder / "loose", std::make_shared<AssetPack>(folder / "assets.pak", "pass"));
        auto noted = std::make_unique<NotedMixer>(notes);
        mixer = noted.get();
        audio = std::make_unique<AudioManager>(assets, std::move(noted));
    }
    // What the mixer was told since the last time.
    std::vector<std::string> told() { return std::exchange(notes, {}); }

    test::TempFolder folder;
    Assets assets{{}};
    std::vector<std::string> notes, log;
    NotedMixer* mixer = nullptr;
    std::unique_ptr<AudioManager> audio;
    const Tick start{};
};

TEST_F(Audio, FindsSoundsByTheBeginningOfTheirName) {
    folder.write("loose/sounds/loose.ogg", "loose.ogg");
    folder.write("loose/sounds/hit_b.ogg", "a newer hit_b");
    pack({"map_town_bgm.ogg", "map_town_bgm_night.ogg", "map_wood_bgm_2.ogg", "map_wood_bgm_1.ogg", "world_bgm.ogg",
          "battle_bgm.ogg", "battle_bgm.mp3", "hit2.ogg", "hit_a.ogg", "hit_b.ogg", "Door_Open.WAV", "deep/bell.ogg",
          "notes.txt"});
    struct Case {
        const char *asked, *played;
    };
    for (const Case& c : {Case{"hit", "hit2.ogg"}, Case{"HIT_A", "hit_a.ogg"}, Case{"hit_b", "a newer hit_b"},
                          Case{"door_open.wav", "Door_Open.WAV"}, Case{"bell", "deep/bell.ogg"},
                          Case{"battle_bgm", "battle_bgm.mp3"}, Case{"loose", ""}, Case{"notes", ""}, Case{"", ""}}) {
        audio->play_sfx(c.asked);
        const auto heard = told();
        EXPECT_EQ(heard.empty() ? "" : heard.back(), *c.played ? fmt::format("{} 0.90", c.played) : "") << c.asked;
    }
    for (const Case& c :
         {Case{"Town", "map_town_bgm.ogg"}, Case{"wood", "map_wood_bgm_1.ogg"}, Case{"nowhere", "world_bgm.ogg"}}) {
        audio->play_bgm_for_map(c.asked);
        EXPECT_THAT(told(), ElementsAre(fmt::format("{} 0.80 600", c.played))) << c.asked;
    }
}

TEST_F(Audio, FadesFromOneTrackToTheLastOneWished) {
    pack({"map_one_bgm.ogg", "map_two_bgm.ogg", "map_three_bgm.ogg", "login_bgm.ogg"});
    audio->transition_bgm_for_map("one", start);
    EXPECT_THAT(told(), ElementsAre("map_one_bgm.ogg 0.80 450")) << "in silence it starts at once";

    audio->transition_bgm_for_map("two", start + 1s);
    audio->transition_bgm_for_map("three", start + 1100ms);
    EXPECT_THAT(told(), ElementsAre("fade 350", "fade 350"));
    audio->update(start + 1449ms);
    EXPECT_THAT(told(), IsEmpty());
    for (int frame = 0; frame < 3; ++frame) audio->update(start + 1450ms);
    EXPECT_THAT(told(), ElementsAre("map_three_bgm.ogg 0.80 450")) << "only the last, and only once";

    audio->transition_bgm_for_map("one", start + 2s);
    mixer->music = false; // faded out, but no frame has come since
    audio->transition_bgm_for_map("two", start + 3s);
    audio->update(start + 4s);
    EXPECT_THAT(told(), ElementsAre("fade 350", "map_two_bgm.ogg 0.80 450")) << "a change in silence is not undone";

    audio->transition_bgm_for_map("one", start + 5s);
    audio->play_login_bgm();
    audio->update(start + 6s);
    EXPECT_THAT(told(), ElementsAre("fade 350", "login_bgm.ogg 0.80 800")) << "nor is a direct start";
}

TEST_F(Audio, AppliesVolumesToWhatSoundsOn) {
    pack({"rain.ogg", "hit.ogg"});
    audio->play_ambient("rain");
    for (int frame = 0; frame < 3; ++frame) audio->play_ambient("Rain");
    EXPECT_THAT(told(), ElementsAre("decode rain.ogg", "rain.ogg 0.90")) << "one loop, however often it is asked for";

    audio->update_from_options({{"Master Volume", 0.5}, {"Music Volume", 7}, {"SFX Volume", "0.4"}});
    EXPECT_THAT(told(), ElementsAre("music at 0.50", "ambient at 0.20"));
    audio->update_from_options({{"Mute All", true}});
    audio->play_sfx("hit");
    EXPECT_THAT(told(), ElementsAre("music at 0.00", "ambient at 0.00", "decode hit.ogg", "hit.ogg 0.00"));
    audio->update_from_options({{"Mute All", false}});
    EXPECT_THAT(told(), ElementsAre("music at 0.50", "ambient at 0.20"));

    audio->stop_ambient(400ms);
    audio->play_ambient("rain");
    EXPECT_THAT(told(), ElementsAre("quiet", "rain.ogg 0.20")) << "while the old one still fades";
}

TEST_F(Audio, GoesOnWithoutWhatIsMissingOrDamaged) {
    pack({"map_one_bgm.ogg"});
    audio->transition_bgm_for_map("one", start);
    log.clear();
    audio->transition_bgm_for_map("one", start);
    audio->play_login_bgm();
    for (int frame = 0; frame < 3; ++frame) {
        audio->play_ambient("broken");
        audio->play_ambient("nothing");
    }
    audio->update(start + 1s);
    EXPECT_THAT(told(),
                ElementsAre("map_one_bgm.ogg 0.80 450", "fade 350", "decode damaged", "map_one_bgm.ogg 0.80 450"));
    EXPECT_EQ(std::count_if(log.begin(), log.end(), [](auto& line) { return line.find("nothing") < line.size(); }), 1);

    const Assets empty{{}};
    AudioManager silent(empty, nullptr);
    silent.transition_bgm_for_map("town", start);
    silent.set_volumes({});
    silent.play_sfx("hit");
    silent.play_ambient("rain");
    silent.stop_ambient();
    silent.update(start + 1s);
}

// A tone of this many milliseconds.
std::string wave_file(int length) {
    const auto number = [](std::uint32_t value, int bytes) {
        std::string text;
        for (int i = 0; i < bytes; ++i) text += char(value >> 8 * i & 255);
        return text;
    };
    std::string samples;
    for (int i = 0; i < 22 * length; ++i) samples += number(i / 25 % 2 ? 3000 : 62536, 2);
    return "RIFF" + number(std::uint32_t(samples.size()) + 36, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) +
           number(1, 2) + number(22000, 4) + number(44000, 4) + number(2, 2) + number(16, 2) + "data" +
           number(std::uint32_t(samples.size()), 4) + samples;
}

TEST(Mixer, NeverKeepsTheGameWaitingForAFade) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    const std::unique_ptr<Mixer> mixer = open_mixer();
    const std::string tone = wave_file(300), long_tone = wave_file(20'000);
    const Tick begin = tick_now();
    for (int change = 0; change < 3; ++change) {
        mixer->play_music(long_tone, 0.5, 0ms); // what has only begun to fade in would have faded out at once
        mixer->stop_music(60s);
        EXPECT_TRUE(mixer->music_plays());
    }
    EXPECT_THROW(mixer->play_music("no music", 1, 0ms), SoundError);
    EXPECT_TRUE(mixer->music_plays()) << "the old one goes on";
    mixer->play_music(tone, 0.5, 0ms);

    EXPECT_THROW(mixer->decode("no sound"), SoundError);
    const auto sound = mixer->decode(tone);
    for (int i = 0; i < 20; ++i) mixer->play(sound, 1);
    EXPECT_FALSE(mixer->ambient_plays()) << "short sounds leave its channel free";
    mixer->play_ambient(sound, 0.5, true);
    mixer->stop_ambient(60s);
    mixer->play_ambient(sound, 0.5, true);
    EXPECT_TRUE(mixer->ambient_plays());
    EXPECT_LT(tick_now() - begin, 30s);

    std::this_thread::sleep_for(500ms);
    EXPECT_TRUE(mixer->music_plays() && mixer->ambient_plays()) << "both begin again at their end";
    mixer->stop_music(0ms);
    mixer->stop_ambient(0ms);
    EXPECT_FALSE(mixer->music_plays() || mixer->ambient_plays());
}

} // namespace
