#include "app/options.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "app/save_folder.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::string_view RETIRED[] = {"Enable VSync", "Always Run"};

// The file of a character. Two names belong to other files of the folder, so these characters get another one.
fs::path options_file(const fs::path& save_folder, std::string_view player_id) {
    std::string name = lower(player_id);
    if (name == "remember_me" || name == "world_time") name += '-';
    if (name.empty() || safe_asset_path(name) != name || name.find('/') != std::string::npos) {
        throw std::invalid_argument("no file can be named after " + escape_control(player_id));
    }
    return save_folder / (name + ".json");
}

void lay_over(json::object& options, const json::object& above) {
    for (const auto& [key, value] : above) options[key] = value;
    for (const std::string_view key : RETIRED) options.erase(key);
}

// Values of a wrong type are replaced by the defaults, and volumes are held from 0 to 1.
void make_sound(json::object& options) {
    for (const auto& [key, standard] : default_options()) {
        json::value& value = options[key];
        if (standard.is_double()) {
            value = std::clamp(real_or(options, key, standard.get_double()), 0.0, 1.0);
        } else if (standard.is_bool()) {
            value = bool_or(options, key, standard.get_bool());
        }
    }
}

} // namespace

const json::object& default_options() {
    static const json::object OPTIONS{
        {"Master Volume", 0.8},
        {"Music Volume", 0.6},
        {"SFX Volume", 0.8},
        {"Footstep Volume", 0.8},
        {"Mute All", false},
        {"Show FPS", false},
        {"Screen Shake", true},
        {"High Latency Mode", false},
        {"Character Tint", nullptr},
        {"Tint Overlay", true},
        {"_intro_controls_seen", false},
    };
    return OPTIONS;
}

json::object load_options(const fs::path& save_folder, std::string_view player_id) {
    json::object options = default_options();
    guarded("[OPT][LOAD][WARN] pid=" + escape_control(player_id), [&] {
        const auto content = read_save(options_file(save_folder, player_id));
        const json::object* stored =
            content && content->is_object() ? find_object(content->get_object(), "options") : nullptr;
        if (stored) lay_over(options, *stored);
        make_sound(options);
        log_line("[OPT][LOAD] pid={} {}", player_id, stored ? "from its file" : "defaults");
    });
    return options;
}

void save_options(const fs::path& save_folder, std::string_view player_id, const json::object& options) {
    guarded("[OPT][SAVE][ERROR] pid=" + escape_control(player_id), [&] {
        const fs::path file = options_file(save_folder, player_id);
        const auto before = read_save(file);
        json::object content = before && before->is_object() ? before->get_object() : json::object();
        content["options"] = options;
        fs::create_directories(save_folder);
        write_atomically(file, write_json(content));
        log_line("[OPT][SAVE] pid={} ({} keys)", player_id, options.size());
    });
}

json::object merged_options(const Player& player, const json::object& from_file) {
    json::object options = from_file;
    if (player.options) lay_over(options, *player.options);
    make_sound(options);
    if (options["Character Tint"].is_null() && player.look.color_overlay) {
        const auto& tint = *player.look.color_overlay;
        options["Character Tint"] = {tint.r, tint.g, tint.b, tint.a};
    }
    return options;
}

} // namespace qm
