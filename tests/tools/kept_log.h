#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

#include "base/log.h"
#include "base/text.h"

namespace qm {

// Keeps the lines of the log for as long as it lives.
class KeptLog {
public:
    KeptLog() {
        set_log_sink([this](std::string_view line) {
            const std::lock_guard lock(mutex_);
            lines_.emplace_back(line);
        });
    }
    ~KeptLog() {
        set_log_sink({});
        if (!testing::Test::HasFailure()) return;
        for (const std::string& line : lines_) {
            if (complains(line)) write_log_line(line);
        }
    }
    static bool complains(std::string_view line) { return contains_any(line, {"WARN]", "ERR]", "ERROR]"}); }
    void clear() {
        const std::lock_guard lock(mutex_);
        lines_.clear();
        heard_ = 0;
    }
    int count(std::string_view part) const {
        const std::lock_guard lock(mutex_);
        return int(std::count_if(lines_.begin(), lines_.end(), [&](const auto& line) { return contains(line, part); }));
    }
    // The lines that complain, since that was last asked.
    std::vector<std::string> complaints() {
        const std::lock_guard lock(mutex_);
        std::vector<std::string> found;
        for (; heard_ < lines_.size(); ++heard_) {
            if (complains(lines_[heard_])) found.push_back(lines_[heard_]);
        }
        return found;
    }
    // The last lines, `count` at most.
    std::vector<std::string> last(std::size_t count) const {
        const std::lock_guard lock(mutex_);
        return {lines_.end() - std::ptrdiff_t(std::min(count, lines_.size())), lines_.end()};
    }

private:
    mutable std::mutex mutex_;
    std::vector<std::string> lines_;
    std::size_t heard_ = 0;
};

} // namespace qm
