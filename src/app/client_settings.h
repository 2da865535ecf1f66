#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/system.h"
#include "engine/display.h"

namespace qm {

// What the environment says about the client, other than how it reaches the server (network_settings.h). The values of
// what nobody set stand here.
struct ClientSettings {
    WindowOptions window{.title = "Quill Marrowfen"};
    bool sound = true;
    bool mobile = false; // for fingers in place of keys, and for small batteries
    bool android = false;
    bool light_effects = false;
    bool controllers = true;
    bool ignore_sensors = false;  // which a phone reports as joysticks
    double touch_ui_scale = 1.15; // of what is pressed with a finger
    std::string aura_name;        // whose aura a phone switches on; empty is nobody
    int frame_limit = 0;          // frames a second; 0 leaves it to the display
    std::size_t texts_kept = 1024;
    fs::path save_folder;              // options, the remembered name and the like
    std::string community_link;        // empty: there is none
    System* system = &native_system(); // tests play others
    std::vector<std::string> shipped;  // the names of the settings that came with the program, and not from the player

    static ClientSettings from_environment(System& system = native_system());
};

struct ClientSettingInfo {
    std::string_view name, standard, meaning;
};
const std::vector<ClientSettingInfo>& client_setting_table();

// What --help prints: every setting with its default.
std::string settings_help();

} // namespace qm
