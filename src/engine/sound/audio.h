#pragma once

#include <future>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/json.h"
#include "engine/sound/loudspeakers.h"

namespace qm {

class Assets;

// How loud the game is, from 0 to 1.
struct Volumes {
    double master = 1, music = 0.8, sfx = 0.9;
    bool muted = false;
};

// Plays the game's music and sounds. All are asked for by the beginning of their file's name, so that new files need no
// new code: "hit" finds hit.ogg, and without that the first of hit1.ogg, hit2.ogg and so on.
//
// Nothing here can stop the game: what is missing or damaged is logged once. Without loudspeakers it is silent, and as
// soon as there are some, the music and the ambient sound of the moment are heard.
class AudioManager {
public:
    using Duration = Mixer::Duration;

    AudioManager(const Assets& assets, Loudspeakers loudspeakers);
    ~AudioManager();

    // Looks anew which sounds the pack holds. Loose files replace those but add none.
    void rescan();

    const Volumes& volumes() const { return volumes_; }
    void set_volumes(const Volumes& volumes);
    // "Master Volume", "Music Volume", "SFX Volume" and "Mute All"; what isn't there stays as it is.
    void update_from_options(const json::object& options);

    // One piece of music sounds at a time: what plays fades out, then the new one begins. Of several wishes the last
    // one counts.
    void play_login_bgm();
    // The music of a fight begins when the picture of the fight is there. Every other fight begins in the middle of its
    // tune, with the second theme: most are over before they get that far.
    void play_battle_bgm();
    // A map's tune goes on where it was left, or one would hear nothing but its beginning: there is a fight or a door
    // every minute. One that two maps share plays on: map_cave_bgm is for each map whose name begins with "cave" and
    // that has none of its own, and world_bgm for the rest.
    void play_bgm_for_map(std::string_view map, Duration fade_in);
    void stop_bgm();
    // A short piece, such as that of a victory. The music makes room for it and then goes on, unless it was stopped.
    // It is one of the sounds to whoever sets the volumes, and like them it is never made up for.
    void play_jingle(std::string_view stem);
    // Begins the music that is due, and follows the loudspeakers. Belongs in every frame.
    void update(Tick now);

    void play_sfx(std::string_view stem);
    // One ambient sound plays at a time. Asking again for what plays already changes nothing, so it may be done every
    // frame.
    void play_ambient(std::string_view stem, bool loop = true);
    void stop_ambient(Duration fade_out = 0ms);

private:
    struct Piece {
        std::string file;      // none: silence
        std::string_view kind; // how it was asked for, for the log: by "stem" or by "map"
        std::string asked{};
        Duration fade_in{};
        bool follows = false; // on music that fades out first
        bool is_jingle = false;
        bool goes_on = false; // where it was left
        bool halfway = false; // begins in the middle
    };

    // For good, not only until there are loudspeakers.
    bool is_silent() const { return !mixer_ && !loudspeakers_.may_come(); }
    double music_volume() const;
    double sfx_volume() const;
    // The file that is meant; empty when there is none.
    std::string find(std::string_view stem) const;
    std::string find_bgm(std::string_view stem) const;
    std::string find_bgm_for_map(std::string_view map) const;
    std::string find_sfx(std::string_view stem);
    void read_ahead(const std::string& file);
    void change_music(Piece tune, Duration fade_out);
    void interrupt_tune();
    void leave_music();
    void make_room_for(std::optional<Piece>& next, Duration fade_out);
    void start(const Piece& piece);
    std::shared_ptr<const Mixer::Sound> load(const std::string& file);
    void take_up(std::unique_ptr<Mixer> mixer);
    void let_go();

    const Assets& assets_;
    std::unique_ptr<Mixer> mixer_; // none at times
    Volumes volumes_;
    std::map<std::string, std::string, std::less<>> files_;             // lower-case name to path
    std::map<std::string, std::shared_ptr<const Mixer::Sound>> sounds_; // nullptr: damaged
    std::set<std::string, std::less<>> missing_;

    // Each file is read once and on a thread of its own, since that takes as long as three frames.
    std::map<std::string, std::shared_future<Mixer::File>> music_files_;
    Piece playing_;                          // nothing any more as soon as it fades out
    std::optional<Piece> jingle_, tune_;     // what comes next, in this order
    std::map<std::string, Duration> places_; // where each tune was left
    int fights_ = 0;

    std::string ambient_; // as it was asked for
    bool ambient_loops_ = false;

    Loudspeakers loudspeakers_; // the last to come and the first to go: nobody may still play the sounds then
};

} // namespace qm
