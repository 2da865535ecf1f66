#pragma once

#include <chrono>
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
    // Decoded and ready to be played any number of times. None may outlive the mixer.
    struct Sound {
        virtual ~Sound() = default;
    };

    virtual ~Mixer() = default;
    virtual std::string description() const = 0;

    // Begins a file from memory, again and again, at once in place of whatever played. Throws SoundError when it is no
    // music; then the old one goes on.
    virtual void play_music(std::string file, double volume, Duration fade_in) = 0;
    virtual void stop_music(Duration fade_out) = 0;
    virtual bool music_plays() const = 0; // also while it fades out
    virtual void set_music_volume(double volume) = 0;

    // Throws SoundError when the file is no sound.
    virtual std::shared_ptr<const Sound> decode(const std::string& file) = 0;
    // Lost when too many sounds are playing already.
    virtual void play(const std::shared_ptr<const Sound>& sound, double volume) = 0;

    virtual void play_ambient(const std::shared_ptr<const Sound>& sound, double volume, bool loop) = 0;
    virtual void stop_ambient(Duration fade_out) = 0;
    virtual bool ambient_plays() const = 0; // also while it fades out
    virtual void set_ambient_volume(double volume) = 0;
};

// Throws SoundError when the machine has no sound.
std::unique_ptr<Mixer> open_mixer();

} // namespace qm
