#include "app/client_settings.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>

#include "app/save_folder.h"
#include "base/numbers.h"
#include "base/settings.h"
#include "base/text.h"
#include "net/network_settings.h"

namespace qm {
namespace {

// Reads a whole number and holds it between both ends.
int int_between(const char* name, int standard, int least, int most) {
    return static_cast<int>(bound<std::int64_t>(int_setting(name, standard), least, most));
}

} // namespace

const std::vector<ClientSettingInfo>& client_setting_table() {
    // clang-format off
    static const std::vector<ClientSettingInfo> TABLE{
        {"QM_USE_OPENGL",       "",         "Draw with the graphics card: 1 or 0. Empty tries it, except on phones."},
        {"QM_VSYNC",            "1",        "Show each picture when the display is ready for it."},
        {"QM_SCALE_MODE",       "stretch",  "How the picture fills the window: stretch, or integer for whole steps."},
        {"QM_SOUND",            "1",        "Open the loudspeakers."},
        {"QM_TEXT_CACHE_MAX",   "1024",     "Pictures of text that are kept, at least 128."},
        {"QM_MOBILE_MODE",      "",         "Played with fingers: 1 or 0. Empty finds out."},
        {"QM_MOBILE_FPS",       "40",       "Frames a second there, from 20 to 60."},
        {"QM_MOBILE_LOGICAL_H", "768",      "Height of the picture there, at least 540. Its width follows the screen,"},
        {"QM_MOBILE_LOGICAL_W", "1280",     "or is this, at least 960, while that is unknown."},
        {"QM_MOBILE_LOW_FX",    "1",        "Neither clouds nor fireflies there."},
        {"QM_MOBILE_TOUCH_UI_SCALE", "1.15", "Size of the round buttons, from 0.85 to 1.75."},
        {"QM_MOBILE_IGNORE_SENSOR_JOYSTICKS", "", "Motion sensors are no joysticks: 1 or 0. Empty is 1 on phones."},
        {"SSJ_AURA_NAME",       "",         "The player whose aura is switched on when he logs in on a phone."},
        {"QM_ENABLE_CONTROLLERS", "1",      "Listen to game controllers and joysticks."},
        {"QM_DISCORD_URL",      "",         "Where the button to the community leads; empty leaves the button out."},
        {"QM_SAVE_DIR",         "",         "Folder for options and the remembered name; empty is the user's own."},
        {"QM_ASSET_DIR",        "data",     "Folder with the game's data, file by file."},
        {"QMPAK_PATH",          "assets.pak", "The game's data in one file."},

        {"QM_AUTO_HIGH_LATENCY_MODE",      "1",    "Smooth walking more while the line is bad,"},
        {"QM_AUTO_HIGH_LATENCY_RTT_MS",    "220",  "which it is from this many milliseconds there and back,"},
        {"QM_AUTO_HIGH_LATENCY_JITTER_MS", "70",   "or with as much between one time and the next."},
        {"QM_GL_FOLIAGE",                  "1",    "Trees move in the wind,"},
        {"QM_GL_WIND_STRENGTH",            "1.4",  "their tops by so many pixels,"},
        {"QM_GL_WIND_GUST",                "0.35", "and by this part more in a gust."},
        {"QM_GL_SHADOW_SHADER",            "1",    "Draw through a shader; 0 is for cards that fail with one."},
        {"QM_GL_MAX_TEXTURES",             "2048", "Pictures kept on the graphics card; 0 is no limit."},
        {"QM_GL_MAX_CACHE_MB",             "256",  "Memory for them; 0 is no limit."},
        {"QM_GL_EVICT_AFTER",              "240",  "Frames after which an unused one goes, at least 30."},
        {"QM_GL_STATS_LOG",                "0",    "Log what the graphics card does,"},
        {"QM_GL_STATS_LOG_EVERY",          "120",  "once in so many frames, at least 30."},
        {"QM_WEATHER_QUALITY",             "1",    "How much rain and snow falls, from 0.25 to 1."},
        {"QM_AURA_AUTHORED_STYLE",         "1",    "Auras as they are painted; 0 makes them faint and pulsing."},
        {"QM_AURA_LIGHTNING_WHILE_MOVING", "0",    "Auras crackle also while their owner walks."},
        {"QM_DEBUG_NIGHT_NPC_LIGHT",       "0",    "Log the lights of the townspeople."},
        {"QM_DEBUG_FX",                    "0",    "1 logs the animated effects, 2 also marks their places."},
        {"QM_DEBUG_VICTORY_VERBOSE",       "0",    "1 logs each cell of his sheet that a member shows in a fight."},

        {"QM_DEBUG_MOVE_VERBOSE",      "0", "Log steps that are queued, blocked or dropped."},
        {"QM_DEBUG_SELF_UPDATES",      "0", "Log what the server says about one's own character."},
        {"QM_DEBUG_NET_VERBOSE",       "0", "Log who is in each list of players."},
        {"QM_DEBUG_SPRITE_LOAD",       "0", "Log each body's sheet that is loaded."},
        {"QM_DEBUG_REMOTE_TRACE",      "0", "Trace how the others move,"},
        {"QM_DEBUG_REMOTE_TRACE_PID",  "",  "or only the one of this name,"},
        {"QM_DEBUG_REMOTE_TRACE_FILE", "remote_move_trace.log", "into the log and this file."},
    };
    // clang-format on
    return TABLE;
}

std::string settings_help() {
    std::string text =
        "QuillMarrowfen [--help]\n\nSettings come from the environment, or from a file client.env beside "
        "the program:\n\n";
    const auto add = [&text](const auto& table) {
        for (const auto& [name, standard, meaning] : table) {
            fmt::format_to(std::back_inserter(text), "  {:<33} {:<17} {}\n", name, standard.empty() ? "-" : standard,
                           meaning);
        }
    };
    add(client_setting_table());
    text += '\n';
    add(network_setting_table());
    return text;
}

ClientSettings ClientSettings::from_environment(System& system) {
    ClientSettings settings;
    settings.system = &system;
    settings.android = runs_on_android(system);
    settings.mobile = settings.window.fingers = flag_setting("QM_MOBILE_MODE", settings.android);
    settings.light_effects = settings.mobile && flag_setting("QM_MOBILE_LOW_FX", true);
    settings.controllers = flag_setting("QM_ENABLE_CONTROLLERS", true);
    settings.ignore_sensors = flag_setting("QM_MOBILE_IGNORE_SENSOR_JOYSTICKS", settings.mobile);
    settings.touch_ui_scale = std::min(real_setting("QM_MOBILE_TOUCH_UI_SCALE", 1.15, 0.85), 1.75);
    settings.aura_name = trim(text_setting("SSJ_AURA_NAME", ""));
    settings.window.opengl = flag_setting("QM_USE_OPENGL", !settings.mobile);
    settings.window.opengl_without_card = flag_setting("QM_USE_OPENGL", false); // who insists on it gets it
    settings.window.vsync = flag_setting("QM_VSYNC", true);
    settings.window.scale_mode =
        settings.mobile ? ScaleMode::stretch : parse_scale_mode(lower(trim(text_setting("QM_SCALE_MODE", "stretch"))));
    if (settings.mobile) {
        constexpr int MOST = 8'192;
        settings.frame_limit = int_between("QM_MOBILE_FPS", 40, 20, 60);
        settings.window.logical = {int_between("QM_MOBILE_LOGICAL_W", 1280, 960, MOST),
                                   int_between("QM_MOBILE_LOGICAL_H", 768, 540, MOST)};
    }
    settings.sound = flag_setting("QM_SOUND", true);
    settings.texts_kept = static_cast<std::size_t>(int_between("QM_TEXT_CACHE_MAX", 1024, 128, 1 << 20));
    settings.community_link = trim(text_setting("QM_DISCORD_URL", ""));
    settings.save_folder = find_save_folder(system, text_setting("QM_SAVE_DIR", ""));
    return settings;
}

} // namespace qm
