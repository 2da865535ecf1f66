// The options of a character. They are kept in a file here and in his record on the server, and stay JSON because both
// carry keys of other versions along.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/tint.h"
#include "base/clock.h"
#include "base/files.h"
#include "base/json.h"

namespace qm {

class AudioManager;
class NetworkClient;

// The options that the program asks for by name. Those that begin with "_" are never listed.
namespace option {
inline constexpr std::string_view SHOW_FPS = "Show FPS", SCREEN_SHAKE = "Screen Shake",
                                  CHARACTER_TINT = "Character Tint", INTRO_CONTROLS_SEEN = "_intro_controls_seen",
                                  CLASS_CHOICE_AHEAD = "_class_choice_ahead";
} // namespace option

// The one owner of the options, for the whole run. A change is heard and seen at once, and saved when a run of changes
// has come to rest.
class Options {
public:
    static constexpr std::chrono::milliseconds SAVE_DELAY{800};

    // Begins with those of the character who played last, so that who had muted the game isn't greeted with music.
    Options(fs::path save_folder, AudioManager& audio, NetworkClient& net);

    const json::object& all() const { return values_; }
    bool is_on(std::string_view name) const { return bool_or(values_, name, false); }
    Tint tint() const;

    // The value is repaired as a stored one would be.
    void set(std::string_view name, json::value value);
    void toggle(std::string_view name) { set(name, !is_on(name)); }
    // Sets the tint, also on the character, for everybody to see.
    void set_tint(const Tint& wanted);

    // Somebody has logged in: his options, from the server and from his file, take the place of these.
    void begin();
    // Once a frame while he plays.
    void update(Tick now);
    // However his game ends, the file is written; and the server, if it still listens, gets what waited.
    void end();

private:
    void report(json::object data);
    void report_options();

    const fs::path save_folder_;
    AudioManager& audio_;
    NetworkClient& net_;
    json::object values_;
    std::string player_id_;
    std::optional<Tick> save_due_;
};

const json::object& default_options();
// Whatever has "volume" in its name is held from 0 to 1.
bool is_volume(std::string_view name);

// The options of the file, over the defaults. A file that is missing or damaged leaves the defaults.
json::object load_options(const fs::path& save_folder, std::string_view player_id);
// Other parts of the file stay. A failure is logged, and leaves the old file whole.
void save_options(const fs::path& save_folder, std::string_view player_id, const json::object& options);

// All options of somebody who has just logged in: what the server has wins over the file.
json::object merged_options(const Player& player, const json::object& from_file);

} // namespace qm
