// All settings of the server in one table. server.env.example is its printed form, which a test checks.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace qm {

// The values of a setting that nobody set stand here.
struct ServerSettings {
    // Stands for "follows from another setting".
    static constexpr std::int64_t DERIVED = INT64_MIN;

    std::string host = "0.0.0.0";
    std::int64_t port = 5000; // 0: any free one
    std::string data_dir;

    bool tls_required = true;
    std::string tls_cert;
    std::string tls_key;
    bool tcp_nodelay = true;
    bool tcp_keepalive = true;
    std::int64_t tcp_sndbuf = 0;
    std::int64_t tcp_rcvbuf = 0;

    std::int64_t reader_limit = 2'097'152;
    std::int64_t write_buffer_high = 262'144;
    std::int64_t write_buffer_low = 65'536;
    std::int64_t drain_threshold = DERIVED;
    std::int64_t drop_low_buffer_threshold = DERIVED;
    std::int64_t net_stats_interval_s = 30;

    std::int64_t move_min_interval_ms = 25;
    std::int64_t move_coalesce_interval_ms = 40;
    std::int64_t move_coalesce_buffer_threshold = DERIVED;
    std::int64_t move_coalesce_ttl_ms = 15'000;
    bool server_drives_followers = false;
    bool debug_move_verbose = false;

    std::int64_t battle_action_delay_ms = 650;
    std::int64_t battle_resolve_timeout_ms = 7'000;
    double premium_exp_multiplier = 2.0;
    double premium_drop_multiplier = 1.5;

    std::int64_t password_rounds = 600'000;
    std::string gm_ids;
    std::string mod_ids;
    std::string bot_bridge_url;
    std::string patch_version_file = "data/version.txt";
    std::string patch_exe = "dist/QuillMarrowfen.exe";
};

struct SettingInfo {
    using Field = std::variant<bool ServerSettings::*, std::int64_t ServerSettings::*, double ServerSettings::*,
                               std::string ServerSettings::*>;

    std::string_view name;
    Field field;
    std::string_view meaning; // one line for the operator
    std::int64_t minimum = INT64_MIN;
    std::string_view standard = {}; // the standard value in words, where its field in ServerSettings doesn't tell it
};
const std::vector<SettingInfo>& setting_table();

// The table as an environment file in which every setting is commented out.
std::string example_environment_file();

// Takes what the file QM_ENV_FILE (server.env) says into the environment, where that doesn't know better. It is looked
// for in the working folder, then in the server's; a missing file is no fault.
void load_environment_file(const std::filesystem::path& server_folder);

ServerSettings read_server_settings();

// Where players/, users.json and banned_ips.json are, or will be.
std::filesystem::path find_data_root(const ServerSettings& settings, const std::filesystem::path& server_folder);

} // namespace qm
