#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/files.h"
#include "server/common/moment.h"
#include "server/store/json_files.h"

namespace qm {

bool is_this_machine(std::string_view ip);

// Addresses that may not connect, and what leads there: three lines that are no JSON, over all connections of an
// address, for as long as the server runs. The machine itself is never banned.
class BanList {
public:
    static constexpr int MALFORMED_LIMIT = 3;

    // Throws when the file exists and cannot be read.
    BanList(fs::path file, fs::path malformed_log, JsonFiles& files);

    bool banned(std::string_view ip) const { return banned_.contains(ip); }
    void ban(const std::string& ip);
    // False when it wasn't banned.
    bool unban(const std::string& ip);

    struct Offence {
        std::string entry;         // as the log has it
        std::string log_error;     // empty when it could be written
        bool one_too_many = false; // its connection is to be closed
    };
    // Writes the line to the malformed-input log, and counts it.
    Offence malformed(const std::string& ip, std::string_view line, Moment now);

private:
    void save();

    fs::path file_, log_;
    JsonFiles& files_;
    std::set<std::string, std::less<>> banned_;
    std::unordered_map<std::string, int> counts_;
};

// A line for the log: its length and its beginning, with control characters escaped and without passwords.
std::string describe_malformed(std::string_view line);

} // namespace qm
