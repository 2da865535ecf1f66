#include "engine/sound/audio.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <future>
#include <mutex>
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
        audio = std::make_unique<AudioManager>(assets, loudspeakers());
    }
    std::unique_ptr<Mixer> make_mixer() {
        auto noted = std::make_unique<NotedMixer>(notes);
        mixer = noted.get();
        return noted;
    }
    virtual Loudspeakers loudspeakers() { return Loudspeakers(make_mixer()); }
    // Until the mixer was told so many things, and some more. The files are read meanwhile.
    void play_frames(std::size_t notes_expected) {
        const Tick patience = tick_now() + 5s;
        while (notes.size() < notes_expected && tick_now() < patience) audio->update(now += 16ms);
        for (int frame = 0; frame < 3; ++frame) audio->update(now += 16ms);
    }
    // What the mixer was told since the last time.
    std::vector<std::string> told() { return std::exchange(notes, {}); }

    test::TempFolder folder;
    Assets assets{{}};
    std::vector<std::string> notes, log;
    NotedMixer* mixer = nullptr;
    std::unique_ptr<AudioManager> audio;
    Tick now{};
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
    for (const Case& c : {Case{"Town", "map_town_bgm.ogg"}, Case{"wood", "map_wood_bgm_1.ogg"},
                          Case{"townhall", "map_town_bgm.ogg"}, Case{"nowhere", "world_bgm.ogg"}}) {
        audio->play_bgm_for_map(c.asked, 450ms);
        audio->stop_bgm();
        audio->play_bgm_for_map(c.asked, 450ms);
        play_frames(1);
        EXPECT_THAT(told(), ElementsAre(fmt::format("{} 0.80 for ever in 450", c.played))) << c.asked;
        audio->stop_bgm();
        told();
    }
}

TEST_F(Audio, GoesOnWithTheMusicOfAMap) {
    pack({"map_town_bgm.ogg", "map_cave_bgm.ogg", "login_bgm.ogg", "battle_bgm.ogg", "victory.ogg", "level_up.ogg"});
    // What happens, how far the music has come by then, and what is heard of it.
    const auto expect = [&](std::string_view what, Mixer::Duration place, const std::function<void()>& happens,
                            const std::vector<std::string>& heard) {
        mixer->place = place;
        happens();
        play_frames(heard.size());
        EXPECT_EQ(told(), heard) << what;
    };
    const auto ends = [&] { mixer->music = false; };

    expect("the login", 0s, [&] { audio->play_login_bgm(); }, {"login_bgm.ogg 0.80 for ever in 800"});
    expect("two maps at once: the last one counts", 70s,
           [&] {
               audio->play_bgm_for_map("town", 450ms);
               audio->play_bgm_for_map("cave1", 450ms);
           },
           {"fade 250", "map_cave_bgm.ogg 0.80 for ever in 450"});
    expect("the next cave has the same tune", 20s, [&] { audio->play_bgm_for_map("cave2", 450ms); }, {});
    expect("a fight", 41s, [&] { audio->play_battle_bgm(); }, {"fade 360", "battle_bgm.ogg 0.80 for ever in 400"});
    expect("it is won", 9s,
           [&] {
               audio->stop_bgm();
               audio->play_jingle("victory");
           },
           {"fade 250", "victory.ogg 0.90"});
    expect("the map is back before the jingle is over", 1s, [&] { audio->play_bgm_for_map("cave2", 450ms); }, {});
    expect("it is over", 4s, ends, {"map_cave_bgm.ogg 0.80 for ever from 41000 in 450"});
    expect("a new level", 50s, [&] { audio->play_jingle("level_up"); }, {"fade 150", "level_up.ogg 0.90"});
    expect("the music goes on after it", 2s, ends, {"map_cave_bgm.ogg 0.80 for ever from 50000 in 450"});
    expect("the next fight has the second theme", 60s, [&] { audio->play_battle_bgm(); },
           {"fade 360", "battle_bgm.ogg 0.80 for ever from the middle in 400"});
    audio->stop_bgm();
    audio->play_jingle("victory");
    expect("nothing holds up the next fight", 0s, [&] { audio->play_battle_bgm(); },
           {"fade 250", "battle_bgm.ogg 0.80 for ever in 400"});
}

TEST_F(Audio, TellsTheLogWhatFollowsWhat) {
    pack({"login_bgm.ogg", "map_town_bgm.ogg"});
    audio->play_login_bgm();
    play_frames(1);
    audio->play_bgm_for_map("Town", 450ms);
    play_frames(3);
    std::erase_if(log, [](const std::string& line) { return !line.starts_with("[AUDIO][XFADE]"); });
    EXPECT_THAT(log, ElementsAre("[AUDIO][XFADE] nothing playing; starting stem 'login_bgm' immediately",
                                 "[AUDIO][XFADE] fade-out 250ms -> map 'town'",
                                 "[AUDIO][XFADE] fade-out done; starting map='town' (fade-in=450ms)"));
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
    log.clear();
    audio->play_bgm_for_map("one", 450ms);
    play_frames(1);
    audio->play_jingle("broken");
    play_frames(3);
    audio->play_bgm_for_map("two", 450ms);
    for (int frame = 0; frame < 3; ++frame) {
        audio->play_ambient("broken");
        audio->play_ambient("nothing");
    }
    EXPECT_THAT(told(), ElementsAre("map_one_bgm.ogg 0.80 for ever in 450", "fade 150",
                                    "map_one_bgm.ogg 0.80 for ever in 450", "fade 250", "decode damaged"));
    EXPECT_EQ(std::count_if(log.begin(), log.end(), [](auto& line) { return line.find("'nothing'") < line.size(); }),
              1);

    folder.write("loose/sounds/broken.ogg", "mended");
    audio->play_jingle("broken");
    play_frames(1);
    EXPECT_THAT(told(), ElementsAre("mended 0.90")) << "it is read anew";

    const Assets empty{{}};
    AudioManager silent(empty, {});
    silent.play_bgm_for_map("town", 450ms);
    silent.play_jingle("victory");
    silent.set_volumes({});
    silent.play_sfx("hit");
    silent.play_ambient("rain");
    silent.stop_ambient();
    silent.update({});
}

// Loudspeakers that are plugged in and pulled out.
class Headset : public Audio {
protected:
    ~Headset() override { audio.reset(); } // its thread looks at what is here

    Loudspeakers loudspeakers() override {
        return Loudspeakers([this] {
            const std::lock_guard waits(slowness);
            ++tries;
            if (!plugged_in) throw SoundError("no headset");
            return make_mixer();
        });
    }
    void pull_out() {
        plugged_in = false;
        mixer->lost = true;
    }
    auto failures() const {
        return std::ranges::count_if(log, [](auto& line) { return line.find("no headset") < line.size(); });
    }

    std::atomic<bool> plugged_in = false;
    std::atomic<int> tries = 0;
    std::mutex slowness;
};

TEST_F(Headset, IsHeardWheneverItComes) {
    pack({"login_bgm.ogg", "map_town_bgm.ogg", "rain.ogg", "hit.ogg", "victory.ogg"});
    audio->play_login_bgm();
    audio->set_volumes({.master = 0.5});
    for (const Tick patience = tick_now() + 5s; tries < 3 && tick_now() < patience;) {
        play_frames(0);
        audio->play_ambient("rain");
        audio->play_sfx("hit");
        audio->play_jingle("victory");
    }
    EXPECT_GE(now, Tick(4s)) << "two pauses";
    audio->play_bgm_for_map("town", 450ms);
    plugged_in = true;
    play_frames(3);
    EXPECT_THAT(told(), ElementsAre("decode rain.ogg", "rain.ogg 0.45", "map_town_bgm.ogg 0.40 for ever in 450"))
        << "nothing that is over by now";
    EXPECT_EQ(failures(), 1) << "in the log";
}

TEST_F(Headset, GoesOnWithTheMusicAfterEachLoss) {
    pack({"map_town_bgm.ogg", "battle_bgm.ogg", "rain.ogg", "victory.ogg"});
    plugged_in = true;
    audio->play_bgm_for_map("town", 450ms);
    audio->play_ambient("rain");
    play_frames(3);
    told();
    for (const Mixer::Duration place : {12s, 34s}) {
        mixer->place = place;
        pull_out();
        play_frames(0);
        audio->play_ambient("rain");
        plugged_in = true;
        play_frames(2);
        EXPECT_THAT(told(), ElementsAre("rain.ogg 0.90",
                                        fmt::format("map_town_bgm.ogg 0.80 for ever from {} in 450", place.count())));
    }

    // What changes meanwhile counts, and the town's tune still knows its place.
    mixer->place = 56s;
    pull_out();
    play_frames(0);
    audio->stop_ambient();
    audio->play_battle_bgm();
    plugged_in = true;
    play_frames(1);
    audio->play_jingle("victory");
    pull_out();
    play_frames(0);
    audio->play_bgm_for_map("town", 450ms);
    plugged_in = true;
    play_frames(3);
    EXPECT_THAT(told(), ElementsAre("battle_bgm.ogg 0.80 for ever in 400", "fade 150",
                                    "map_town_bgm.ogg 0.80 for ever from 56000 in 450"));
}

TEST_F(Headset, KeepsNobodyWaitingWhileItOpens) {
    std::unique_lock slow(slowness);
    plugged_in = true;
    pack({"login_bgm.ogg", "map_town_bgm.ogg"});
    audio->play_login_bgm();
    play_frames(0);
    audio->play_bgm_for_map("town", 450ms);
    play_frames(0);
    EXPECT_THAT(told(), IsEmpty());
    slow.unlock();
    play_frames(1);
    EXPECT_THAT(told(), ElementsAre("map_town_bgm.ogg 0.80 for ever in 450"));
}

TEST(Loudspeakers, OpenAndCloseOnOneThreadAndNeverHoldUpTheEnd) {
    struct Shared {
        std::promise<void> gate;
        std::shared_future<void> opens{gate.get_future()};
        std::promise<std::thread::id> closed;
        std::vector<std::string> notes;
    };
    struct Heavy final : NotedMixer {
        explicit Heavy(std::shared_ptr<Shared> all) : NotedMixer(all->notes), shared(std::move(all)) {}
        ~Heavy() override { shared->closed.set_value(std::this_thread::get_id()); }
        std::shared_ptr<Shared> shared;
    };
    const auto shared = std::make_shared<Shared>();
    std::promise<std::thread::id> opened;
    std::thread::id opener;
    const Tick begin = tick_now();
    {
        Loudspeakers loudspeakers([shared, &opened]() -> std::unique_ptr<Mixer> {
            opened.set_value(std::this_thread::get_id());
            shared->opens.wait();
            return std::make_unique<Heavy>(shared);
        });
        EXPECT_EQ(loudspeakers.look({}), nullptr);
        opener = opened.get_future().get();
    }
    EXPECT_LT(tick_now() - begin, 5s);
    shared->gate.set_value();
    auto closed = shared->closed.get_future();
    ASSERT_EQ(closed.wait_for(5s), std::future_status::ready) << "what came too late";
    EXPECT_EQ(closed.get(), opener);
    EXPECT_NE(opener, std::this_thread::get_id());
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
    const std::string tone = wave_file(300);
    const auto file = [](std::string bytes) { return std::make_shared<const std::string>(std::move(bytes)); };
    const Mixer::File short_tune = file(tone), tune = file(wave_file(20'000));
    const Tick begin = tick_now();
    for (int change = 0; change < 3; ++change) {
        mixer->play_music(tune, 0.5, {}); // what has only begun to fade in would have faded out at once
        mixer->stop_music(60s);
        EXPECT_TRUE(mixer->music_plays());
    }
    EXPECT_THROW(mixer->play_music(file("no music"), 1, {}), SoundError);
    EXPECT_TRUE(mixer->music_plays()) << "the old one goes on";
    mixer->play_music(tune, 0.5, {.place = 15s});
    EXPECT_GE(mixer->music_place(), 15s);
    EXPECT_LT(mixer->music_place(), 19s);
    mixer->play_music(short_tune, 0.5, {});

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

    mixer->play_music(short_tune, 0.5, {.repeats = false});
    std::this_thread::sleep_for(800ms);
    EXPECT_FALSE(mixer->music_plays()) << "it ends by itself";
}

TEST(Mixer, NoticesThatItsDeviceIsGone) {
    setenv("SDL_AUDIODRIVER", "disk", 1);
    for (const bool takes_sound : {true, false}) {
        setenv("SDL_DISKAUDIOFILE", takes_sound ? "/dev/null" : "/dev/full", 1);
        const std::unique_ptr<Mixer> mixer = open_mixer();
        const Tick patience = tick_now() + (takes_sound ? 200ms : 10s);
        while (!mixer->is_lost() && tick_now() < patience) std::this_thread::sleep_for(5ms);
        EXPECT_EQ(mixer->is_lost(), !takes_sound);
    }
}

// What this thread has done, in milliseconds. Others may use the machine too.
double work() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

#ifdef QM_SANITIZED
constexpr double FRAME = 160; // everything takes longer
#else
constexpr double FRAME = 10;
#endif

TEST(Mixer, BeginsTheGamesOwnTunesWithinAFrame) {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    const Assets packed({}, std::make_shared<AssetPack>(Assets::find().pack()->file(), pack_secret()));
    AudioManager audio(packed, Loudspeakers(open_mixer()));
    // The second time it goes on in the middle.
    for (const char* map : {"wendlemoor", "route1", "fight", "route1"}) {
        double longest = 0;
        const auto measure = [&](const auto& step) {
            const double before = work();
            step();
            longest = std::max(longest, work() - before);
        };
        measure(
            [&] { map == std::string_view("fight") ? audio.play_battle_bgm() : audio.play_bgm_for_map(map, 450ms); });
        for (int frame = 0; frame < 30; ++frame) {
            measure([&] { audio.update({}); });
            std::this_thread::sleep_for(16ms);
        }
        EXPECT_LT(longest, FRAME) << map;
    }
}

} // namespace
