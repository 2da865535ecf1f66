/*
 * Forwards sounds to the audio manager and drops them where there is none.
 */
#include "world/world_sounds.h"

#include <utility>

#include "engine/sound/audio.h"

namespace qm {

void WorldSounds::play(std::string_view stem) {
    if (audio_) audio_->play_sfx(stem);
}

void WorldSounds::play_jingle(std::string_view stem) {
    if (audio_) audio_->play_jingle(stem);
}

void WorldSounds::play_ambient(std::string_view stem) {
    if (!audio_) return;
    audio_->play_ambient(stem);
    ambient_plays_ = true;
}

void WorldSounds::stop_ambient(std::chrono::milliseconds fade_out) {
    // The flag is set only where there is audio, so the pointer needs no check here.
    if (std::exchange(ambient_plays_, false)) audio_->stop_ambient(fade_out);
}

} // namespace qm
