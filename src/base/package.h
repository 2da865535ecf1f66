// The packaged client is one file, since an update replaces one file and the version stands in the data: the program,
// the settings that ship with it, the pack, and a tail that tells how long those two are. Systems run a program
// whatever follows it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/files.h"

namespace qm {

struct Package {
    std::uint64_t program_size = 0;
    std::string settings; // as in client.env
    std::uint64_t pack_start = 0, pack_size = 0;
};

// What the tail of a packaged client tells. Nothing for a plain program or any other file, and when the tail names more
// than there is.
std::optional<Package> read_package(const fs::path& file);
// Of a `program` that is packaged already only the program is taken. Throws when a file can't be read or written.
void write_package(const fs::path& program, std::string_view settings, const fs::path& pack, const fs::path& file);

// The lines of client.env beside the running program, then those packaged with it. Of two with one name the first
// holds.
std::vector<std::pair<std::string, std::string>> shipped_settings();

} // namespace qm
