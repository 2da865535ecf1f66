/*
 * Turns named settings, the assets and files beside the program into one `NetworkSettings`.
 * `from_environment` drives it all: the hosts go through `read_hosts` into an ordered list without
 * repeats, durations and buffer sizes are capped before they are narrowed, and the certificate and
 * version are looked for in several places. The certificate in the assets has to be read before
 * `find_authority` is called, which depends on whether there was one. `network_setting_table`
 * describes the same settings in words, but nothing here reads its values back.
 */
#include "net/network_settings.h"

#include <algorithm>
#include <array>
#include <boost/asio/ip/address.hpp>
#include <charconv>

#include "base/environment.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/package.h"
#include "base/settings.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr int GAME_PORT = 5000;

// The cap of a day comes before the conversion, so that a huge number can't overflow the integer.
// Fractions survive down to the millisecond: 2.5 becomes 2500 ms.
std::chrono::milliseconds seconds_setting(const char* name, double standard, double minimum) {
    constexpr double A_DAY = 86'400;
    return std::chrono::milliseconds(
        static_cast<std::int64_t>(std::min(real_setting(name, standard, minimum), A_DAY) * 1'000));
}

// Capped at 2^30, which still fits an `int`.
int bytes_setting(const char* name) {
    return static_cast<int>(std::min<std::int64_t>(int_setting(name, 0, 0), std::int64_t{1} << 30));
}

// A path that was named wins even if no file is there. The empty path means that no file outside
// the pack is to be used.
fs::path find_authority(bool is_in_pack) {
    const std::string named = text_setting("QM_TLS_CA", "");
    if (!named.empty()) return path_from(named);
    // A packaged client knows its own server; a certificate that lies about here may be another's.
    if (is_in_pack && read_package(program_file())) return {};
    // With an error code, a folder that can't be read counts as one without the file, instead of
    // throwing.
    std::error_code ignored;
    const fs::path working = fs::current_path(ignored), program = program_folders().back();
    const std::array places{working / "data/certs/server.crt", program / "data/certs/server.crt",
                            program / "certs/server.crt", working / "certs/server.crt"};
    const auto found =
        std::ranges::find_if(places, [&](const fs::path& file) { return fs::is_regular_file(file, ignored); });
    // When none exists, the first place is returned all the same, so the caller can't take a path
    // as proof of a file.
    return found == places.end() ? places.front() : *found;
}

// The assets come first, then the program's folders in their order; the first text that isn't
// blank wins.
std::string find_version(const Assets& assets) {
    std::string version;
    try {
        version = trim(assets.read_text("version.txt"));
    } catch (const AssetError&) {
        // A client without data has its version beside it.
    }
    for (const fs::path& folder : program_folders()) {
        if (version.empty()) version = trim(read_file(folder / "version.txt").value_or(""));
    }
    return version.empty() ? "0.0" : version;
}

// Adds nothing when the port is malformed or above 65535: "a:50x" is dropped whole, not taken as
// "a".
void add_host(std::vector<HostAddress>& hosts, std::string_view text) {
    text = trim(text);
    HostAddress address{std::string(text), GAME_PORT};
    if (const auto colon = text.rfind(':'); colon != std::string_view::npos) {
        const std::string_view port = trim(text.substr(colon + 1));
        address.host = trim(text.substr(0, colon));
        if (!port.empty()) {
            const auto [end, error] = std::from_chars(port.data(), port.data() + port.size(), address.port);
            if (error != std::errc() || end != port.data() + port.size() || address.port > 65'535) return;
        }
        // "a:0" and "a:-1" get the standard port, as "a:" does.
        if (address.port <= 0) address.port = GAME_PORT;
    }
    // Must come before the search for repeats, which compares spellings: "0:0:0:0:0:0:0:1:5000" is
    // split at its last colon, and its host becomes "::1". A name fails to parse and stays as
    // typed.
    boost::system::error_code is_name;
    const auto ip = boost::asio::ip::make_address(address.host, is_name);
    if (!is_name) address.host = ip.to_string(); // IPv6 has many spellings
    if (address.host.empty() || std::find(hosts.begin(), hosts.end(), address) != hosts.end()) return;
    hosts.push_back(std::move(address));
}

} // namespace

std::vector<HostAddress> read_hosts(std::string_view first, std::string_view spare) {
    std::vector<HostAddress> hosts;
    add_host(hosts, first);
    // Put in before the spare ones, so it is tried as the main host and the list is never empty.
    // An empty `first` with "a,b:6000,localhost" gives localhost:5000, a:5000, b:6000.
    if (hosts.empty()) hosts.push_back({"localhost", GAME_PORT});
    for (const std::string& text : split(spare, ',')) add_host(hosts, text);
    return hosts;
}

// The defaults here are only text. `from_environment` has its own, so a default that changes must
// change in both.
const std::vector<NetworkSettingInfo>& network_setting_table() {
    // clang-format off
    static const std::vector<NetworkSettingInfo> TABLE{
        {"QM_SERVER_HOST",             "localhost:5000",   "The game server, as host or host:port."},
        {"QM_NET_HOSTS",               "",                 "Others, with commas, for when it can't be reached."},
        {"QM_CONNECT_TIMEOUT_S",       "8",                "Seconds for each of them, at least 2."},
        {"QM_TLS_CA",                  "certs/server.crt", "The certificates that are trusted, whoever signed them."},
        {"QM_TLS_REQUIRED",            "1",                "With 0, passwords may travel in clear."},
        {"QM_CLIENT_TCP_NODELAY",      "1",                "Send small packets at once."},
        {"QM_CLIENT_TCP_KEEPALIVE",    "1",                "Let the system test a silent connection."},
        {"QM_CLIENT_TCP_SNDBUF",       "0",                "Send buffer in bytes; 0 leaves it to the system."},
        {"QM_CLIENT_TCP_RCVBUF",       "0",                "Receive buffer in bytes; 0 leaves it to the system."},
        {"QM_PROGRESS_DEDUPE_MS",      "150",              "For how long the same progress isn't told again."},
        {"QM_PING_INTERVAL_S",         "2.5",              "Seconds between two measurements of the line."},
        {"QM_PONG_TIMEOUT_S",          "16",               "Seconds of silence after which it counts as bad."},
        {"QM_SERVER_DRIVES_FOLLOWERS", "0",                "Party members only follow. Set it as the server has it."},
    };
    // clang-format on
    return TABLE;
}

// Looks at the disk on each call. Whatever isn't a regular file, the empty path included, gives
// the second text.
std::string NetworkSettings::trusted() const {
    std::error_code ignored;
    return fs::is_regular_file(authority, ignored) ? authority.string() : "the one in its pack";
}

NetworkSettings NetworkSettings::from_environment(const Assets& assets, fs::path save_folder) {
    NetworkSettings settings;
    settings.hosts = read_hosts(text_setting("QM_SERVER_HOST", ""), text_setting("QM_NET_HOSTS", ""));
    settings.connect_timeout = seconds_setting("QM_CONNECT_TIMEOUT_S", 8, 2);
    settings.tls_required = flag_setting("QM_TLS_REQUIRED", true);
    guarded("[TLS][WARN]", [&] {
        if (assets.exists("certs/server.crt")) settings.packed_authority = assets.read_text("certs/server.crt");
    });
    settings.authority = find_authority(!settings.packed_authority.empty());
    settings.tcp_nodelay = flag_setting("QM_CLIENT_TCP_NODELAY", true);
    settings.tcp_keepalive = flag_setting("QM_CLIENT_TCP_KEEPALIVE", true);
    settings.tcp_sndbuf = bytes_setting("QM_CLIENT_TCP_SNDBUF");
    settings.tcp_rcvbuf = bytes_setting("QM_CLIENT_TCP_RCVBUF");
    settings.latency.ping_interval = seconds_setting("QM_PING_INTERVAL_S", 2.5, 0.75);
    settings.latency.pong_timeout = seconds_setting("QM_PONG_TIMEOUT_S", 16, 5);
    // Kept between 40 ms and a minute, so a setting of 0 doesn't switch the window off.
    settings.repeat_window =
        std::chrono::milliseconds(bound<std::int64_t>(int_setting("QM_PROGRESS_DEDUPE_MS", 150), 40, 60'000));
    settings.server_drives_followers = flag_setting("QM_SERVER_DRIVES_FOLLOWERS", false);
    settings.version = find_version(assets);
    settings.save_folder = std::move(save_folder);
    return settings;
}

} // namespace qm
