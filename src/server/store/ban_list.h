#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/expiring_map.h"
#include "base/files.h"
#include "server/common/address.h"
#include "server/common/moment.h"
#include "server/store/json_files.h"

namespace qm {

// Addresses (see `counted_address`) that may not connect: those that the staff banned, until that is lifted, and for an
// hour those that sent three lines which are no JSON, over all their connections.
class BanList {
public:
    static constexpr int MALFORMED_LIMIT = 3;
    static constexpr auto SHORT_BAN = std::chrono::hours(1);

    // Throws when the file exists and cannot be read.
    BanList(fs::path file, fs::path malformed_log, JsonFiles& files);

    bool banned(const std::string& ip, Tick now) const { return banned_.contains(ip) || short_.find(ip, now); }
    void ban(const std::string& ip);
    // Forgotten at the server's end.
    void ban_shortly(const std::string& ip, Tick now) { short_.put(ip, true, now); }
    // False when it wasn't banned.
    bool unban(const std::string& ip, Tick now);

    // Counts a malformed line. True for the third, behind which the count begins anew.
    bool is_one_too_many(const std::string& ip);
    struct LogEntry {
        std::string text;
        std::string error; // empty when it could be written
    };
    // Writes the line to the malformed-input log.
    LogEntry write_down(const std::string& ip, std::string_view line, Moment now);

private:
    void save();

    fs::path file_, log_;
    JsonFiles& files_;
    std::set<std::string, std::less<>> banned_;
    ExpiringMap<std::string, bool, Tick> short_{SHORT_BAN};
    std::unordered_map<std::string, int> counts_;
};

// A line for the log: its length and its beginning, with control characters escaped and without passwords.
std::string describe_malformed(std::string_view line);

} // namespace qm
