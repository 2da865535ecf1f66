#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/assets.h"
#include "base/files.h"
#include "net/picture/latency.h"

namespace qm {

struct HostAddress {
    std::string host;
    int port = 0;
    bool operator==(const HostAddress&) const = default;
};

// How the client reaches the server. The values of what nobody set stand here.
struct NetworkSettings {
    std::vector<HostAddress> hosts{{"localhost", 5000}}; // tried in this order
    std::chrono::milliseconds connect_timeout{8'000};    // for each host
    // The server speaks every second. It lets go of a client that it hasn't heard for 45 seconds, and on a line that is
    // broken the client never learns of that.
    std::chrono::milliseconds longest_silence{50'000};

    bool tls_required = true;
    // The certificates that are trusted, and no others: in this file, or where there is none, in this text.
    fs::path authority;
    std::string packed_authority;
    bool tcp_nodelay = true, tcp_keepalive = true;
    int tcp_sndbuf = 0, tcp_rcvbuf = 0; // in bytes; 0 leaves it to the system

    Latency::Pace latency;
    std::chrono::milliseconds repeat_window{150}; // in which the same progress is not reported twice
    bool server_drives_followers = false;

    // The server lets in only clients that are as new as itself.
    std::string version = "0.0";
    // Where files of the server's are kept between two runs; empty: nowhere.
    fs::path save_folder;

    // Where the certificates come from, for the log.
    std::string trusted() const;

    static NetworkSettings from_environment(const Assets& assets, fs::path save_folder = {});
};

struct NetworkSettingInfo {
    std::string_view name, standard, meaning;
};
// For the list of all settings that the client prints.
const std::vector<NetworkSettingInfo>& network_setting_table();

// `first` as host or host:port, then `spare` with commas. An unreadable port drops an entry. An IPv6 address needs its
// port, and may be written in any way.
std::vector<HostAddress> read_hosts(std::string_view first, std::string_view spare);

} // namespace qm
