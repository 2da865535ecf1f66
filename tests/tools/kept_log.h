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
            if (contains_any(line, {"WARN]", "ERR]"})) write_log_line(line);
        }
    }
    void clear() {
        const std::lock_guard lock(mutex_);
        lines_.clear();
    }
    int count(std::string_view part) const {
        const std::lock_guard lock(mutex_);
        return int(std::count_if(lines_.begin(), lines_.end(), [&](const auto& line) { return contains(line, part); }));
    }

private:
    mutable std::mutex mutex_;
    std::vector<std::string> lines_;
};

} // namespace qm
