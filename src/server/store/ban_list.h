#pragma once

#include <set>
#include <string>
#include <string_view>

#include "base/files.h"
#include "server/common/address.h"
#include "server/common/moment.h"
#include "server/store/json_files.h"

namespace qm {

// Addresses (see `counted_address`) that the staff has banned: they may not connect until that is lifted. And the log
// of lines that are no JSON.
class BanList {
public:
    // Throws when the file exists and cannot be read.
    BanList(fs::path file, fs::path malformed_log, JsonFiles& files);

    bool banned(const std::string& ip) const { return banned_.contains(ip); }
    void ban(const std::string& ip);
    // False when the address wasn't banned.
    bool unban(const std::string& ip);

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
};

// A line for the log: its length and its beginning, with control characters escaped and without passwords.
std::string describe_malformed(std::string_view line);

} // namespace qm
