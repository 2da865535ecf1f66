#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

#include "base/files.h"
#include "base/log.h"
#include "server/common/moment.h"

namespace qm {

// A file of the game's data, which may be replaced while the server runs.
class WatchedFile {
public:
    WatchedFile() = default;
    explicit WatchedFile(fs::path path) : path_(std::move(path)) {}

    const fs::path& path() const { return path_; }

    // Hands the whole text to `take` when it has changed since the last time. Looks at the disk every few seconds at
    // most. What can't be read now may be readable at the next look, and is complained of once. What `take` throws is
    // logged, too: then the text is damaged, and only another one is worth a try.
    template <class Take>
    void renew(Tick now, std::string_view tag, Take&& take) {
        if (now < next_look_) return;
        next_look_ = now + std::chrono::seconds(5);
        std::error_code missing;
        const auto changed = fs::last_write_time(path_, missing);
        if (missing || changed == changed_) return;
        const std::string where = fmt::format("{} {}:", tag, path_.string());
        std::optional<std::string> text;
        try {
            text = read_file(path_);
        } catch (const std::system_error& error) {
            if (!std::exchange(has_failed_, true)) log_line("{} {}", where, error.what());
            return;
        }
        has_failed_ = false;
        if (!text) return;
        changed_ = changed;
        guarded(where, [&] { take(*text); });
    }

private:
    fs::path path_;
    fs::file_time_type changed_ = fs::file_time_type::min();
    bool has_failed_ = false;
    Tick next_look_{};
};

} // namespace qm
