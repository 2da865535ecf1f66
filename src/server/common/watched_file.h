#pragma once

#include <utility>

#include "base/files.h"
#include "server/common/moment.h"

namespace qm {

// A file of the game's data, which may be replaced while the server runs.
class WatchedFile {
public:
    WatchedFile() = default;
    explicit WatchedFile(fs::path path) : path_(std::move(path)) {}

    const fs::path& path() const { return path_; }

    // Whether the file is there and has changed since this was last true. Looks at the disk every few seconds at most.
    bool is_new(Tick now) {
        if (now < next_look_) return false;
        next_look_ = now + std::chrono::seconds(5);
        std::error_code missing;
        const auto changed = fs::last_write_time(path_, missing);
        return !missing && std::exchange(changed_, changed) != changed;
    }

private:
    fs::path path_;
    fs::file_time_type changed_ = fs::file_time_type::min();
    Tick next_look_{};
};

} // namespace qm
