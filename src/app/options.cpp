/*
 * Holds the current options as one JSON object and carries each change to the sound, the
 * character, the server and the file. Until a login the values are those of the last player; begin
 * replaces them with a merge of defaults, file and server record. From then on set marks a save as
 * due, and update reports and writes once that time is reached, while end writes in any case. The
 * functions further down load, repair, merge and store such objects without touching the owner's
 * state.
 */
#include "app/options.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "app/remembered_name.h"
#include "app/save_folder.h"
#include "base/environment.h"
#include "base/log.h"
#include "base/readable_json.h"
#include "base/text.h"
#include "base/words.h"
#include "engine/sound/audio.h"
#include "figures/actor_look.h"
#include "net/network_client.h"

namespace qm {
namespace {

// Erased whenever one set is laid over another. Saving replaces the whole "options" object, so
// they also leave the file then.
constexpr std::string_view RETIRED[] = {"Enable VSync", "Always Run"};

// The file of a character. Some names belong to other files of the folder, so these characters get another one.
fs::path options_file(const fs::path& save_folder, std::string_view player_id) {
    // Lower case makes "Ann" and "ann" share one file. An id of "World_Time" becomes
    // "world_time-.json".
    std::string name = lower(player_id);
    if (is_one_of(name, {"remember_me", "world_time", "login-keys"})) name += '-';
    // The file must lie directly in the folder, so an empty name, one that safe_asset_path would
    // alter and one with a slash are refused. Loading and saving both call this inside guarded.
    if (name.empty() || safe_asset_path(name) != name || name.find('/') != std::string::npos) {
        throw std::invalid_argument(fmt::format("no file can be named after {}", player_id));
    }
    return save_folder / path_from(name + ".json");
}

// Values of `above` win, and keys found only in `options` stay. The retired ones are erased last,
// so it doesn't matter which side brought them.
void lay_over(json::object& options, const json::object& above) {
    for (const auto& [key, value] : above) options[key] = value;
    for (const std::string_view key : RETIRED) options.erase(key);
}

// Gives each value the type of its default. Keys of other versions are left alone, unless they name a volume.
void normalize_options(json::object& options) {
    const json::object& defaults = default_options();
    // emplace adds only what is missing; a value already there is kept for the loop below to
    // repair.
    for (const auto& [key, standard] : defaults) options.emplace(key, standard);
    for (auto& member : options) {
        json::value& value = member.value();
        const json::value* standard = defaults.if_contains(member.key());
        // The default here is null and tells nothing of the type, so the tint has its own branch.
        // The old code 1 becomes [220, 80, 80, 220].
        if (member.key() == option::CHARACTER_TINT) {
            value = tint_to_json(coerce_color_overlay(value));
        } else if (standard && standard->is_bool()) {
            value = as_bool(value);
        } else if (is_volume(member.key())) {
            // A value that can't be read as a number falls back to the default of its key, or to
            // 1.0 for a volume without one. Then 1.7 becomes 1.0.
            value = std::clamp(as_real(value).value_or(real_or(defaults, member.key(), 1.0)), 0.0, 1.0);
        }
    }
}

json::object options_of_last_player(const fs::path& save_folder) {
    const auto name = remembered_name(save_folder);
    return name ? load_options(save_folder, *name)
                : json::object{{"Master Volume", 1.0}, {"Music Volume", 0.8}, {"SFX Volume", 0.9}, {"Mute All", false}};
}

} // namespace

// ---- The owner ------------------------------------------------------------------------------------------------------

Options::Options(fs::path save_folder, AudioManager& audio, NetworkClient& net)
    : save_folder_(std::move(save_folder)), audio_(audio), net_(net), values_(options_of_last_player(save_folder_)) {
    // save_folder_ is declared before values_ and so is filled first; values_ has to be read
    // through the member, since the argument has been moved from.
    audio_.update_from_options(values_);
}

Tint Options::tint() const {
    const json::value* value = find(values_, option::CHARACTER_TINT);
    return value ? coerce_color_overlay(*value) : std::nullopt;
}

// The whole object is repaired, not just this value, and the log and the sound get the repaired
// one.
void Options::set(std::string_view name, json::value value) {
    values_[name] = std::move(value);
    normalize_options(values_);
    log_line("[OPT][SET] {}: {}", name, write_json(values_[name]));
    audio_.update_from_options(values_);
    // Each change pushes the time back: changes at 0, 300 and 600 ms lead to one save, due at 1400
    // ms.
    save_due_ = net_.now() + SAVE_DELAY;
}

void Options::set_tint(const Tint& wanted) {
    set(option::CHARACTER_TINT, tint_to_json(wanted));
    // Reads the tint back instead of using `wanted`, so one with no strength arrives as none.
    // Option and character must agree, because update writes the character's overlay over the
    // option when they differ.
    net_.change_character([&](Player& me) { me.look.color_overlay = tint(); });
}

// Needs a local player in the roster, whose pointer is followed unchecked.
void Options::begin() {
    Player& me = *net_.roster().local();
    player_id_ = me.id;
    log_line("[OPT][INIT] pid={} from={}", player_id_, me.options && !me.options->empty() ? "server" : "local");
    values_ = merged_options(me, load_options(save_folder_, player_id_));
    audio_.update_from_options(values_);
    log_line("[OPT][INIT][APPLY] pid={} total_keys={}", player_id_, values_.size());
    // The server's record has been merged by now, and values_ takes over from it. Resetting it
    // before merged_options would lose what the server had.
    me.options.reset();
    me.look.color_overlay = tint();
    report({{"color_overlay", tint_to_json(tint())}, {"progress_only", true}});
    report({{"options", values_}});
}

void Options::update(Tick now) {
    // The server may tell of another tint.
    const PlayerPtr me = net_.roster().local();
    // The character wins over the option here. This doesn't make a save due; the new tint goes
    // along with the next one, or with end.
    if (me && me->look.color_overlay != tint()) values_[option::CHARACTER_TINT] = tint_to_json(me->look.color_overlay);

    if (!save_due_ || now < *save_due_) return;
    // Clears save_due_, so the file is written once and not on every later frame.
    report_options();
    save_options(save_folder_, player_id_, values_);
}

void Options::end() {
    if (save_due_) report_options();
    save_options(save_folder_, player_id_, values_);
}

void Options::report_options() {
    // Cleared whether or not anybody is logged in; both callers write the file afterwards.
    save_due_.reset();
    if (net_.logged_in()) report({{"options", values_}, {"progress_only", true}});
}

void Options::report(json::object data) {
    net_.send({{"type", "player_update"}, {"player_id", player_id_}, {"data", std::move(data)}});
}

// ---- Values and files -----------------------------------------------------------------------------------------------

bool is_volume(std::string_view name) { return contains(lower(name), "volume"); }

const json::object& default_options() {
    // The type of a default matters: normalize_options turns the value of each key with a true or
    // false here into a bool.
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
        {TINT_OVERLAY, true},
        {"_intro_controls_seen", false},
    };
    return OPTIONS;
}

json::object load_options(const fs::path& save_folder, std::string_view player_id) {
    // Starting from the defaults means that a failure while finding or reading the file still
    // leaves a full set to return.
    json::object options = default_options();
    guarded(fmt::format("[OPT][LOAD][WARN] pid={}", player_id), [&] {
        const fs::path file = options_file(save_folder, player_id);
        const auto content = read_save(file);
        const json::object* stored =
            content && content->is_object() ? find_object(content->get_object(), "options") : nullptr;
        if (stored) lay_over(options, *stored);
        normalize_options(options);
        // Also reached when there is a file without an "options" object.
        if (!stored) return log_line("[OPT][LOAD] pid={} no file -> defaults", player_id);
        log_line("[OPT][LOAD] pid={} from '{}', keys={}", player_id, file.string(), options.size());
    });
    return options;
}

void save_options(const fs::path& save_folder, std::string_view player_id, const json::object& options) {
    guarded(fmt::format("[OPT][SAVE][ERROR] pid={}", player_id), [&] {
        const fs::path file = options_file(save_folder, player_id);
        // When the file can't be read at the moment this throws, and guarded ends the save before
        // anything is overwritten. A damaged file counts as empty and is replaced.
        const auto before = read_save(file);
        json::object content = before && before->is_object() ? before->get_object() : json::object();
        content["options"] = options;
        fs::create_directories(save_folder);
        write_atomically(file, write_readable_json(content, 2));
        log_line("[OPT][SAVE] pid={} -> '{}' ({} keys)", player_id, file.string(), options.size());
    });
}

json::object merged_options(const Player& player, const json::object& from_file) {
    json::object options = from_file;
    if (player.options) lay_over(options, *player.options);
    normalize_options(options);
    // The overlay on the character counts only when neither server nor file gave a usable tint;
    // normalize_options has just turned unusable ones into null.
    if (json::value& tint = options[option::CHARACTER_TINT]; tint.is_null())
        tint = tint_to_json(player.look.color_overlay);
    return options;
}

} // namespace qm
