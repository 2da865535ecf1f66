#include "engine/sound/mixer.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_mixer.h>
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <cmath>

#include "engine/sound/sound_offers.h"

namespace qm {

namespace {

constexpr int AMBIENT = 0, SHORT_SOUNDS = 8; // the channel of the one, the number of those behind it for the others

int steps(double volume) { return int(std::lround(std::clamp(volume, 0.0, 1.0) * MIX_MAX_VOLUME)); }

int whole_ms(Mixer::Duration time) { return int(std::clamp<std::int64_t>(time.count(), 0, 1'000'000)); }

// A file in memory, for as long as the text stays.
struct CloseStream {
    void operator()(SDL_RWops* stream) const { SDL_RWclose(stream); }
};
using Stream = std::unique_ptr<SDL_RWops, CloseStream>;
Stream stream_of(const std::string& file) {
    Stream stream(SDL_RWFromConstMem(file.data(), int(file.size())));
    if (!stream) throw SoundError(SDL_GetError());
    return stream;
}

struct Chunk final : Mixer::Sound {
    explicit Chunk(Mix_Chunk* decoded) : chunk(decoded) {}
    ~Chunk() override { Mix_FreeChunk(chunk); }
    Mix_Chunk* chunk;
};

// The library's choice among the ways to play sound here. A new one is a new choice.
struct SoundSystem {
    SoundSystem() {
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) throw SoundError(SDL_GetError());
    }
    ~SoundSystem() { SDL_QuitSubSystem(SDL_INIT_AUDIO); }
    SoundSystem(const SoundSystem&) = delete;
    SoundSystem& operator=(const SoundSystem&) = delete;
};

class SdlMixer final : public Mixer {
public:
    SdlMixer() {
        // Whatever the device prefers, for one format lets decoded sounds serve each of them.
        if (Mix_OpenAudioDevice(44100, AUDIO_S16SYS, 2, 512, nullptr, 0) != 0) throw SoundError(Mix_GetError());
        Mix_AllocateChannels(AMBIENT + 1 + SHORT_SOUNDS);
        Mix_GroupChannels(AMBIENT + 1, AMBIENT + SHORT_SOUNDS, SHORT_SOUNDS);
        SDL_AddEventWatch(hear, this);
    }

    ~SdlMixer() override {
        SDL_DelEventWatch(hear, this);
        end_music();
        Mix_CloseAudio();
    }

    bool is_lost() const override { return is_lost_; }

    std::string description() const override {
        int frequency = 0, channels = 0;
        Uint16 format = 0;
        Mix_QuerySpec(&frequency, &format, &channels);
        const int bits = SDL_AUDIO_BITSIZE(format);
        return fmt::format("({}, {}, {})", frequency, SDL_AUDIO_ISSIGNED(format) ? -bits : bits, channels);
    }

    void play_music(const File& file, double volume, const Entry& entry) override {
        Stream stream = stream_of(*file);
        Mix_Music* music = Mix_LoadMUS_RW(stream.get(), 0);
        if (!music) throw SoundError(Mix_GetError());
        end_music();
        music_ = music;
        music_file_ = file;
        music_stream_ = std::move(stream);
        set_music_volume(volume);
        const int times = entry.repeats ? -1 : 1, fade_in = whole_ms(entry.fade_in);
        const double seconds = entry.halfway ? std::max(0.0, Mix_MusicDuration(music_) / 2)
                                             : std::chrono::duration<double>(entry.place).count();
        if (Mix_FadeInMusicPos(music_, times, fade_in, seconds) != 0 &&
            Mix_FadeInMusic(music_, times, fade_in) != 0) // some kinds can only begin at their beginning
            throw SoundError(Mix_GetError());
    }

    Duration music_place() const override {
        const double seconds = music_ ? Mix_GetMusicPosition(music_) : 0;
        return std::chrono::duration_cast<Duration>(std::chrono::duration<double>(std::max(0.0, seconds)));
    }

    void stop_music(Duration fade_out) override {
        if (fade_out.count() <= 0 || !Mix_FadeOutMusic(whole_ms(fade_out))) Mix_HaltMusic();
    }

    bool music_plays() const override { return Mix_PlayingMusic() != 0; }
    void set_music_volume(double volume) override { Mix_VolumeMusic(steps(volume)); }

    std::shared_ptr<const Sound> decode(const std::string& file) override {
        Mix_Chunk* chunk = Mix_LoadWAV_RW(stream_of(file).get(), 0);
        if (!chunk) throw SoundError(Mix_GetError());
        return std::make_shared<Chunk>(chunk);
    }

    void play(const std::shared_ptr<const Sound>& sound, double volume) override {
        const int channel = Mix_GroupAvailable(SHORT_SOUNDS);
        if (channel >= 0) start(channel, sound, volume, false);
    }

    void play_ambient(const std::shared_ptr<const Sound>& sound, double volume, bool loop) override {
        start(AMBIENT, sound, volume, loop);
    }

    void stop_ambient(Duration fade_out) override {
        if (fade_out.count() > 0) {
            Mix_FadeOutChannel(AMBIENT, whole_ms(fade_out));
        } else {
            Mix_HaltChannel(AMBIENT);
        }
    }

    bool ambient_plays() const override { return Mix_Playing(AMBIENT) != 0; }
    void set_ambient_volume(double volume) override { Mix_Volume(AMBIENT, steps(volume)); }

private:
    // Comes on any thread. The removal of a device that nobody here has opened has no number.
    static int hear(void* self, SDL_Event* event) {
        const SDL_AudioDeviceEvent& device = event->adevice;
        if (event->type == SDL_AUDIODEVICEREMOVED && !device.iscapture && device.which != 0)
            static_cast<SdlMixer*>(self)->is_lost_ = true;
        return 0;
    }

    // Everything is halted first: the library would wait for the end of a fade-out, and the game with it.
    void end_music() {
        Mix_HaltMusic();
        Mix_FreeMusic(music_);
        music_ = nullptr;
    }

    static void start(int channel, const std::shared_ptr<const Sound>& sound, double volume, bool loop) {
        Mix_HaltChannel(channel);
        Mix_Volume(channel, steps(volume));
        Mix_PlayChannel(channel, static_cast<const Chunk&>(*sound).chunk, loop ? -1 : 0);
    }

    const SoundSystem system_;
    std::atomic<bool> is_lost_ = false;
    // The library reads on while it plays.
    File music_file_;
    Stream music_stream_;
    Mix_Music* music_ = nullptr;
};

// Since 2.28 the library has one line to PulseAudio for all devices, and takes up no other one when that has ended.
// Only then is a new beginning worth its risk: it ends the program when the service is back without anything to play
// on.
bool keeps_one_line() {
    SDL_version library;
    SDL_GetVersion(&library);
    return library.minor >= 28;
}

} // namespace

std::unique_ptr<Mixer> open_mixer() { return std::make_unique<SdlMixer>(); }

// What has played once is waited for. While a sound service begins anew, its sound card is free: taken by another way,
// the card would be lost to all other programs until the game ends.
std::function<std::unique_ptr<Mixer>()> mixer_opener() {
    return [proven = std::shared_ptr<SoundSystem>(), way = std::string(), offers = SoundOffers()]() mutable {
        const auto system = proven ? proven : std::make_shared<SoundSystem>();
        if (way == "pulseaudio" && keeps_one_line() && SDL_AudioInit(way.c_str()) != 0)
            throw SoundError(SDL_GetError());
        if (SDL_GetCurrentAudioDriver() == std::string_view("alsa")) { // which writes to the terminal at each failure
            std::string devices;
            for (int i = 0; i < SDL_GetNumAudioDevices(0); ++i)
                devices += fmt::format("{}\n", SDL_GetAudioDeviceName(i, 0));
            if (!offers.are_worth_a_try(devices)) throw SoundError("there is nothing new to play on");
        }
        std::unique_ptr<Mixer> mixer = open_mixer();
        proven = system;
        way = SDL_GetCurrentAudioDriver();
        offers = {};
        return mixer;
    };
}

} // namespace qm
