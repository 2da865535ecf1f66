/*
 * Brings the server's settings from an environment file and the environment into a ServerSettings.
 * One table ties each name to its field, its least value and its explanation; reading, warnings
 * and the printed example all go through it. load_environment_file has to run before
 * read_server_settings, since that looks only at the environment. Defaults come from a fresh
 * ServerSettings, and thresholds that follow from another setting are filled in last.
 * find_data_root then uses the result to choose the folder of the saved data.
 */
#include "server/common/settings.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <set>

#include "base/files.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"

namespace qm {
namespace {

// Joins several lambdas into one object with all their call operators, so that std::visit picks
// the one that fits the type of the field. A new type in SettingInfo::Field doesn't compile until
// each visit here handles it.
template <class... Handlers>
struct Overloaded : Handlers... {
    using Handlers::operator()...;
};
// Lets the compiler work out the lambdas' types from the braces.
template <class... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;

// Used both in the table and in example_environment_file, so the heading stays with this entry
// even when entries are moved.
constexpr std::string_view FIRST_SELDOM_CHANGED = "QM_LISTEN_HOST";

// The default as it stands behind the equals sign: true gives "1", 1.5 gives "1.5". It is empty
// where the table describes the default in words, so that DERIVED never shows up as a huge
// negative number. Factors keep one decimal place; a default of 1.25 would lose a digit.
std::string printed(const SettingInfo& setting) {
    if (!setting.standard.empty()) return {};
    const ServerSettings standard;
    return std::visit(Overloaded{
                          [&](bool ServerSettings::*field) { return std::string(standard.*field ? "1" : "0"); },
                          [&](std::int64_t ServerSettings::*field) { return std::to_string(standard.*field); },
                          [&](double ServerSettings::*field) { return fmt::format("{:.1f}", standard.*field); },
                          [&](std::string ServerSettings::*field) { return standard.*field; },
                      },
                      setting.field);
}

// Only warns and changes nothing. The first pass goes line by line, because a line that yields no
// setting leaves no trace in the parsed result; the second looks at the names of the whole text.
void warn_of_mistakes(std::string_view text, const std::string& file) {
    std::size_t number = 0;
    for (const std::string& line : split(text, '\n')) {
        ++number;
        if (trim(line).empty() || trim(line).starts_with('#') || !parse_settings(line).empty()) continue;
        log_line("[ENV][WARN] Line {} of {} does nothing; settings are NAME=VALUE.", number, file);
    }
    std::set<std::string> seen;
    for (const auto& [name, value] : parse_settings(text)) {
        // Other programs' settings may stand there too.
        if (!name.starts_with("QM_") && !name.starts_with("PREMIUM_")) continue;
        if (std::ranges::find(setting_table(), name, &SettingInfo::name) == setting_table().end()) {
            log_line("[ENV][WARN] {} in {} is no setting of the server; server.env.example names them all.", name,
                     file);
        }
        // insert() tells whether the name is new, so a name that stands there three times is
        // reported twice.
        if (!seen.insert(name).second)
            log_line("[ENV][WARN] {} stands in {} more than once; the first line counts.", name, file);
    }
}

// What counts in the place of a text that can't be read or is too small; nothing when the text is fine.
std::optional<std::string> replacement(const SettingInfo& setting) {
    // A string of its own, because the functions that read settings take a C string and a
    // string_view doesn't promise a closing zero.
    const std::string name(setting.name);
    const auto standard = [&] { return setting.standard.empty() ? printed(setting) : std::string(setting.standard); };
    // What can be read doesn't depend on the fallback.
    const auto other_number = [&](auto read) -> std::optional<std::string> {
        // Reads the same text with two different fallbacks. "25" gives 25 both times; a text that
        // can't be read gives 0 and then 1, and that difference gives it away.
        const auto number = read(0);
        if (number != read(1)) return standard();
        // With a minimum of 1'000, a readable 200 is answered with "1000". Entries without a
        // minimum have INT64_MIN, which no whole number is below.
        if (number < setting.minimum) return std::to_string(setting.minimum);
        return std::nullopt;
    };
    return std::visit(
        Overloaded{
            [&](bool ServerSettings::*) {
                // The same trick with false and true. An unclear text counts as 0 even where the
                // default is 1, just as read_server_settings reads it.
                const bool is_clear = flag_setting(name.c_str(), false) == flag_setting(name.c_str(), true);
                return is_clear ? std::nullopt : std::optional<std::string>("0");
            },
            [&](std::int64_t ServerSettings::*) {
                return other_number([&](int fallback) { return int_setting(name.c_str(), fallback); });
            },
            [&](double ServerSettings::*) {
                // The lowest bound lets a number that is too small come through as it is, so that
                // the comparison with the setting's own minimum can find it.
                return other_number([&](int fallback) { return real_setting(name.c_str(), fallback, -HUGE_VAL); });
            },
            [](std::string ServerSettings::*) { return std::optional<std::string>(); },
        },
        setting.field);
}

} // namespace

// The order here is the order in the printed example. A new setting needs a field with its default
// in ServerSettings and an entry here; without the entry it is never read, and its name in the
// file brings a warning.
const std::vector<SettingInfo>& setting_table() {
    using S = ServerSettings;
    // Each entry has name, field and meaning, then perhaps a minimum and the default in words. A
    // {} in the place of the minimum means 0, not INT64_MIN; it stands only at text settings,
    // where no minimum is looked at. A number that has words but no minimum needs INT64_MIN
    // written out.
    static const std::vector<SettingInfo> table{
        // What a host may want.
        {"QM_LISTEN_PORT", &S::port, "TCP port to listen on, which a router has to pass on.", 0},
        {"QM_GM_IDS", &S::gm_ids, "Game masters: user names with commas. Register a name first, then list it."},
        {"QM_MOD_IDS", &S::mod_ids, "Moderators, likewise."},
        {"PREMIUM_EXP_MULTIPLIER", &S::premium_exp_multiplier,
         "Factor on everybody's experience from victories and quests; at least 1.", 1},
        {"PREMIUM_DROP_MULTIPLIER", &S::premium_drop_multiplier,
         "Factor on everybody's chance to keep an item that a monster drops; at least 1.", 1},
        {"QM_BOT_BRIDGE_URL", &S::bot_bridge_url,
         "Where the community's chat bot listens, such as http://127.0.0.1:8080/; without it nothing is posted."},
        {"QM_DATA_DIR",
         &S::data_dir,
         "Folder of the accounts and characters; keep copies of it.",
         {},
         "run/server when ./serve or ./play starts it, else the server's folder or the one it is started in"},

        // What seldom needs a change.
        {FIRST_SELDOM_CHANGED, &S::host,
         "Address to listen on. 127.0.0.1 lets in nobody from another machine, and :: takes both kinds of addresses."},
        {"QM_TLS_REQUIRED", &S::tls_required,
         "Refuse to start without a certificate. With 0, passwords may travel in clear."},
        {"QM_TLS_CERT", &S::tls_cert, "Certificate chain (PEM) of your own.", {}, "the one that ./serve makes"},
        {"QM_TLS_KEY", &S::tls_key, "Its private key (PEM).", {}, "certs/server.key in the server's folder"},
        {"QM_PATCH_VERSION_FILE", &S::patch_version_file,
         "File with the version that clients must have. Whoever has an older one can't log in."},
        {"QM_PATCH_EXE", &S::patch_exe, "Client for Windows that those with another version are offered."},
        {"QM_PASSWORD_ROUNDS", &S::password_rounds,
         "Work factor of newly stored passwords. Fewer make logins quicker, and stolen files easier to read."},
        {"QM_SERVER_DRIVES_FOLLOWERS", &S::server_drives_followers,
         "With 1, party members can only follow their leader."},
        {"QM_BATTLE_ACTION_DELAY_MS", &S::battle_action_delay_ms,
         "Pause between two turns of a fight, shorter on long lines. With 0 nobody can read what happens.", 0},
        {"QM_BATTLE_RESOLVE_TIMEOUT_MS", &S::battle_resolve_timeout_ms,
         "How long a fight waits for the outcome of a player's choice. Too short, and turns on long lines are lost.",
         2'500},
        {"QM_MOVE_MIN_INTERVAL_MS", &S::move_min_interval_ms,
         "Least time between two steps of a player. More slows everybody down, 0 allows any speed.", 0},
        {"QM_MOVE_COALESCE_INTERVAL_MS", &S::move_coalesce_interval_ms,
         "Least time between two reports of one player's steps to another. More saves bytes, and others walk in jerks.",
         0},
        {"QM_MOVE_COALESCE_BUFFER_THRESHOLD", &S::move_coalesce_buffer_threshold,
         "Bytes waiting for one client from which he hears of others' steps less often.", 0,
         "half of QM_WRITE_BUFFER_HIGH, at least 65536"},
        {"QM_MOVE_COALESCE_TTL_MS", &S::move_coalesce_ttl_ms,
         "How long the memory for a player's reports outlives his last step. Less saves some.", 1'000},
        {"QM_READER_LIMIT", &S::reader_limit,
         "Longest line that a client may send, in bytes. Whoever sends a longer one is disconnected.", 65'536},
        {"QM_WRITE_BUFFER_HIGH", &S::write_buffer_high,
         "Bytes waiting for one client from which his line counts as slow."},
        {"QM_WRITE_BUFFER_LOW", &S::write_buffer_low, "Bytes below which it counts as good again."},
        {"QM_DRAIN_THRESHOLD", &S::drain_threshold,
         "Bytes above which his own packets wait, so that he can't ask for more than he takes.", INT64_MIN,
         "QM_WRITE_BUFFER_HIGH, at least 65536"},
        {"QM_DROP_LOW_BUFFER_THRESHOLD", &S::drop_low_buffer_threshold,
         "Bytes from which he gets no decoration, such as others' sparks; 0 never leaves anything out.", 0,
         "QM_WRITE_BUFFER_HIGH, at least 131072"},
        {"QM_TCP_NODELAY", &S::tcp_nodelay, "Send small packets at once. With 0 they come in bundles, and late."},
        {"QM_TCP_KEEPALIVE", &S::tcp_keepalive,
         "Let the system test silent connections. With 0 only the game's own pings do."},
        {"QM_TCP_SNDBUF", &S::tcp_sndbuf,
         "Send buffer of each socket in bytes; 0 leaves it to the system. Less saves memory, and slows down far "
         "lines."},
        {"QM_TCP_RCVBUF", &S::tcp_rcvbuf, "Receive buffer, likewise."},
        {"QM_NET_STATS_INTERVAL_S", &S::net_stats_interval_s,
         "Seconds between two lines of network figures, while anybody is connected; 0 writes none.", 0},
        {"QM_DEBUG_MOVE_VERBOSE", &S::debug_move_verbose, "With 1 the log has every step, and grows quickly."},
    };
    return table;
}

// Every setting comes out behind a sign, such as "#QM_LISTEN_PORT=5000", so an unchanged copy sets
// nothing. As server.env.example has to match, a change to a default, a meaning or the order must
// be carried over to it.
std::string example_environment_file() {
    std::string text =
        "# Settings of QuillMarrowfenServer. Copy this file to server.env, remove the sign before what you change, "
        "and\n"
        "# start the server again. The environment wins over the file. The names by which players reach this machine "
        "are\n"
        "# given to ./serve.\n";
    for (const SettingInfo& setting : setting_table()) {
        if (setting.name == FIRST_SELDOM_CHANGED) text += "\n\n# --- What follows seldom needs a change. ---\n";
        text += fmt::format("\n# {}\n", setting.meaning);
        if (!setting.standard.empty()) text += fmt::format("# When it is empty: {}.\n", setting.standard);
        text += fmt::format("#{}={}\n", setting.name, printed(setting));
    }
    return text;
}

// QM_ENV_FILE itself has to come from the environment, for it is read before any file is.
void load_environment_file(const std::filesystem::path& server_folder) {
    const fs::path name = text_setting("QM_ENV_FILE", "server.env");
    if (name.empty()) return;
    std::vector<fs::path> candidates{name};
    // An absolute path names just one place, so only a relative one gets a second try.
    if (name.is_relative()) candidates.push_back(server_folder / name);
    for (const fs::path& path : candidates) {
        try {
            const auto text = read_file(path);
            // Only a file without a result leads on to the next candidate.
            if (!text) continue;
            warn_of_mistakes(*text, path.string());
            adopt_settings(parse_settings(*text));
        } catch (const std::exception& error) {
            log_line("[ENV][WARN] failed to load {}: {}", path.string(), error.what());
        }
        // Reached after a success and after an error alike: the first file found settles it, and
        // one that fails isn't replaced by the other. The two are never merged.
        return;
    }
}

ServerSettings read_server_settings() {
    ServerSettings settings;
    for (const SettingInfo& setting : setting_table()) {
        const std::string name(setting.name);
        const char* set = std::getenv(name.c_str());
        // A name with nothing or only blanks behind it counts as not set and keeps its default.
        if (!set || trim(set).empty()) continue;
        // Serves the warning alone; the value is read afresh below. Both places must follow the
        // same rules, or the log would name a value that doesn't count.
        if (const auto other = replacement(setting)) {
            log_line("[ENV][WARN] {} can't be \"{}\"; {} counts.", name, trim(set), *other);
        }
        std::visit(Overloaded{
                       // Whatever is no clear yes is a no.
                       [&](bool ServerSettings::*field) { settings.*field = flag_setting(name.c_str(), false); },
                       [&](std::int64_t ServerSettings::*field) {
                           // The field still holds its default here, which makes it the fallback
                           // for a text that can't be read.
                           settings.*field = int_setting(name.c_str(), settings.*field, setting.minimum);
                       },
                       [&](double ServerSettings::*field) {
                           settings.*field =
                               real_setting(name.c_str(), settings.*field, static_cast<double>(setting.minimum));
                       },
                       [&](std::string ServerSettings::*field) { settings.*field = trim(set); },
                   },
                   setting.field);
    }

    // Keeps the upper mark from lying below the lower one. If only the upper is set, to 30'000, it
    // meets the default 65'536 of the lower, and the two change places. Marks of 0 or less are
    // left as they are.
    if (settings.write_buffer_high > 0 && settings.write_buffer_low > 0 &&
        settings.write_buffer_high < settings.write_buffer_low) {
        std::swap(settings.write_buffer_high, settings.write_buffer_low);
    }
    // Touches only what is still DERIVED, so a number that the operator chose stays, even below
    // `least`.
    const auto derive = [](std::int64_t& value, std::int64_t least, std::int64_t standard) {
        if (value == ServerSettings::DERIVED) value = std::max(least, standard);
    };
    // Has to come after the swap, since all three follow from the final upper mark. With 262'144
    // they become 262'144, 262'144 and 131'072; with 100'000 they become 100'000, 131'072 and
    // 65'536, the last two held up by their least values.
    derive(settings.drain_threshold, 65'536, settings.write_buffer_high);
    derive(settings.drop_low_buffer_threshold, 131'072, settings.write_buffer_high);
    derive(settings.move_coalesce_buffer_threshold, 65'536, settings.write_buffer_high / 2);
    return settings;
}

// A folder that is set wins without a look at what is in it. Otherwise existing data decides.
std::filesystem::path find_data_root(const ServerSettings& settings, const std::filesystem::path& server_folder) {
    if (!settings.data_dir.empty()) {
        const char* home = std::getenv("HOME");
        // The environment doesn't expand "~" by itself. "~/qm" becomes qm in the home folder and
        // "~" the home folder itself; a name such as "~qm" is taken literally, and so is "~" when
        // HOME isn't set.
        const bool in_home = settings.data_dir == "~" || settings.data_dir.starts_with("~/");
        return fs::absolute(in_home && home ? home + settings.data_dir.substr(1) : settings.data_dir);
    }
    const fs::path here = fs::current_path();
    const fs::path candidates[] = {server_folder, server_folder.parent_path(), here, here.parent_path()};
    // With an error code, a path that can't be examined counts as not found instead of throwing.
    std::error_code ignored;
    // The sign is the outer loop, so a stronger sign beats a nearer folder: players/ in the
    // working folder wins over a users.json in the server's folder. Exchanging the loops could
    // make the server start on another folder's data.
    for (const char* sign : {"players", "users.json", "banned_ips.json"}) {
        for (const fs::path& folder : candidates) {
            const fs::path path = folder / sign;
            if (std::string_view(sign) == "players" ? fs::is_directory(path, ignored)
                                                    : fs::is_regular_file(path, ignored)) {
                return folder;
            }
        }
    }
    // Nothing is there yet, as on a first start, so the server's folder is taken.
    return server_folder;
}

} // namespace qm
