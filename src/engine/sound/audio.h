#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/json.h"
#include "engine/sound/mixer.h"

namespace qm {

class Assets;

// From 0 to 1.
struct Volumes {
    double master = 1, music = 0.8, sfx = 0.9;
    bool muted = false;
};

// Plays the game's music and sounds. All are asked for by the beginning of their file's name, so that new files need no
// new code: "hit" finds hit.ogg, and without that the first of hit1.ogg, hit2.ogg and so on.
//
// Nothing here can stop the game: without a mixer it is silent, and what is missing or damaged is logged once.
class AudioManager {
public:
    using Duration = Mixer::Duration;

    // With nullptr for a mixer it stays silent.
    AudioManager(const Assets& assets, std::unique_ptr<Mixer> mixer);
    // With the machine's own, when it has one.
    explicit AudioManager(const Assets& assets);

    // Looks anew which sounds the pack holds. Loose files replace those but add none.
    void rescan();

    const Volumes& volumes() const { return volumes_; }
    void set_volumes(const Volumes& volumes);
    // "Master Volume", "Music Volume", "SFX Volume" and "Mute All"; what isn't there stays as it is.
    void update_from_options(const json::object& options);

    // Each takes the place of what plays, at once.
    void play_login_bgm(Duration fade_in = 800ms);
    void play_battle_bgm(Duration fade_in = 400ms);
    void play_bgm_for_map(std::string_view map, Duration fade_in = 600ms);

    // Lets the old music fade out before the new one fades in, which `update` begins when it is time. Of several in a
    // row the last one counts.
    void transition_bgm_for_map(std::string_view map, Tick now, Duration fade_out = 350ms, Duration fade_in = 450ms);
    void update(Tick now);

    void play_sfx(std::string_view stem);
    // One at a time. Asking again for what plays already changes nothing, so it may be done every frame.
    void play_ambient(std::string_view stem, bool loop = true);
    void stop_ambient(Duration fade_out = 0ms);

private:
    struct Transition {
        std::string file; // none: silence
        Tick ready_at;
        Duration fade_in;
    };

    double music_volume() const;
    double sfx_volume() const;
    // File names, or nothing.
    std::string find(std::string_view stem) const;
    std::string find_bgm(std::string_view stem) const;
    std::string find_bgm_for_map(std::string_view map) const;
    std::string find_sfx(std::string_view stem);
    void play_bgm(const std::string& file, Duration fade_in);
    std::shared_ptr<const Mixer::Sound> load(const std::string& file);

    const Assets& assets_;
    std::unique_ptr<Mixer> mixer_;
    Volumes volumes_;
    std::map<std::string, std::string, std::less<>> files_;             // lower-case name to path
    std::map<std::string, std::shared_ptr<const Mixer::Sound>> sounds_; // nullptr: damaged
    std::set<std::string, std::less<>> missing_;
    std::optional<Transition> transition_;
    std::string ambient_; // as it was asked for
};

} // namespace qm
