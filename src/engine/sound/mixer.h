#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

namespace qm {

struct SoundError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// What AudioManager asks of the machine's loudspeakers: one piece of music, one ambient sound, and several short sounds
// at a time. Volumes go from 0 to 1. Nothing here waits.
class Mixer {
public:
    using Duration = std::chrono::milliseconds;
    // Decoded and ready to be played any number of times, by the mixers that follow, too.
    struct Sound {
        virtual ~Sound() = default;
    };

    virtual ~Mixer() = default;
    virtual std::string description() const = 0;
    // The system has taken the device away. Everything plays on, but nobody hears it.
    virtual bool is_lost() const { return false; }

    // How a piece of music begins, and whether it does so again at its end.
    struct Entry {
        Duration place{}, fade_in{};
        bool halfway = false; // in the middle, wherever that is
        bool repeats = true;
    };
    using File = std::shared_ptr<const std::string>;
    // Plays a file from memory, at once in place of whatever played. Throws SoundError when it is no music; then the
    // old one goes on.
    virtual void play_music(const File& file, double volume, const Entry& entry) = 0;
    virtual Duration music_place() const = 0; // how far it has come, also after it has stopped
    virtual void stop_music(Duration fade_out) = 0;
    virtual bool music_plays() const = 0; // also while it fades out
    virtual void set_music_volume(double volume) = 0;

    // Throws SoundError when the file is no sound.
    virtual std::shared_ptr<const Sound> decode(const std::string& file) = 0;
    // Plays a sound once. It is lost when too many are playing already.
    virtual void play(const std::shared_ptr<const Sound>& sound, double volume) = 0;

    virtual void play_ambient(const std::shared_ptr<const Sound>& sound, double volume, bool loop) = 0;
    virtual void stop_ambient(Duration fade_out) = 0;
    virtual bool ambient_plays() const = 0; // also while it fades out
    virtual void set_ambient_volume(double volume) = 0;
};

// Throws SoundError when the machine has no sound.
std::unique_ptr<Mixer> open_mixer();
// The same for whoever goes on trying, on one thread. It lets hopeless moments pass.
std::function<std::unique_ptr<Mixer>()> mixer_opener();

} // namespace qm
