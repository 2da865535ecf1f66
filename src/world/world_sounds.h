#pragma once

#include <chrono>
#include <string_view>

namespace qm {

class AudioManager;

// What a world lets the player hear. One without a player, such as the town behind the form, gets no `audio` and stays
// silent, so none of its parts has to ask. Sounds are named as `AudioManager` names them.
class WorldSounds {
public:
    explicit WorldSounds(AudioManager* audio) : audio_(audio) {}
    // The rain doesn't outlast its world.
    ~WorldSounds() { stop_ambient(); }
    WorldSounds(const WorldSounds&) = delete;
    WorldSounds& operator=(const WorldSounds&) = delete;

    void play(std::string_view stem);
    // Plays a short piece, for which the music makes room.
    void play_jingle(std::string_view stem);
    // One ambient sound plays at a time, over and over. Both calls may be made every frame.
    void play_ambient(std::string_view stem);
    void stop_ambient(std::chrono::milliseconds fade_out = {});

private:
    AudioManager* audio_;
    bool ambient_plays_ = false;
};

} // namespace qm
