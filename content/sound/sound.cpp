#include "sound.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <future>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "band.h"
#include "jingles.h"
#include "noises.h"
#include "proof.h"
#include "tunes.h"

namespace sound {
namespace {

// Decibels. With the volumes that a new player has, the loud effects lie six above it.
constexpr double MUSIC_LOUDNESS = -18.5;

constexpr Room HALL{1.3, 1.0, 4200}, NIGHT{2.0, 1.4, 3600}, CAVERN{3.0, 2.0, 2600};

struct Music {
    std::string_view file;
    const char* notes;
    Room room;
};

// Says in which tune a mistake was found.
Score open_score(std::string_view file, const char* notes) {
    try {
        Score score = read_score(notes);
        proofread(score);
        return score;
    } catch (const std::exception& error) {
        throw std::runtime_error(std::string(file) + ": " + error.what());
    }
}

void write_music(const output::Place& folder) {
    // A map without a tune of its own shares that of the maps whose name begins alike, else the world's.
    const std::vector<Music> all{
        {"login_bgm", LOGIN, NIGHT},
        {"world_bgm", TOWN, HALL},  // so it goes on in all houses of the town
        {"map_route_bgm", ROAD, HALL},
        {"map_forest_bgm", FOREST, NIGHT},
        {"map_cave_bgm", CAVE, CAVERN},
        {"map_caveroute3_bgm", VOLCANO, NIGHT},
        {"battle_bgm", BATTLE, HALL},
    };
    const auto write = [&](const Music& music) {
        Wave wave = perform_loop(open_score(music.file, music.notes), music.room);
        set_loudness(wave, MUSIC_LOUDNESS);
        (folder / (std::string(music.file) + ".ogg")).write(ogg(wave));
    };
    // A tune takes seconds, so they are played side by side; and it takes 200 MB, so a small machine has fewer bands.
    std::atomic<std::size_t> next = 0;
    const auto play = [&] {
        for (std::size_t i = next++; i < all.size(); i = next++) write(all[i]);
    };
    const char* most = std::getenv("QM_AT_ONCE");
    std::vector<std::future<void>> bands(
        most ? std::clamp<std::size_t>(std::strtoul(most, nullptr, 10), 1, all.size()) : all.size());
    for (auto& band : bands) band = std::async(std::launch::async, play);
    for (auto& band : bands) band.get();
}

// Cuts what can no longer be heard off the end.
void trim(Wave& wave) {
    std::size_t end = wave.size();
    while (end > 0 && std::abs(wave.left[end - 1]) + std::abs(wave.right[end - 1]) < 0.002f) --end;
    wave.resize(end);
    fade_out(wave, 0.02);
}

void write_short_sounds(const output::Place& folder) {
    const auto write = [&](const std::string& file, Wave wave, double decibels) {
        set_loudness(wave, decibels);
        trim(wave);
        (folder / (file + ".ogg")).write(ogg(wave));
    };
    for (const Jingle& jingle : JINGLES)
        write(jingle.file, perform(open_score(jingle.file, jingle.notes), jingle.room), jingle.loudness);
    write("attack", blow(), -18);  // it is heard in every turn
    write("door_open", door_opens(), -20);
    write("door_close", door_closes(), -19);
    write("thunder1", thunder(0), -16);
    write("thunder2", thunder(1), -18);
    write("thunder3", thunder(2), -20);

    Wave shower = rain();
    set_loudness(shower, -30);
    (folder / "rain.ogg").write(ogg(shower));
}

}  // namespace

void write_all(const output::Place& data) {
    const output::Place folder = data / "sounds";
    auto short_sounds = std::async(std::launch::async, write_short_sounds, std::cref(folder));
    write_music(folder);
    short_sounds.get();
}

}  // namespace sound
