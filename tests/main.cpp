// The main program of all tests. A test keeps its log for itself, and prints it when it fails. QM_TEST_LOG=1 prints
// everything as it comes: for a test that crashes, and takes its log with it.
#include <gtest/gtest.h>

#include <mutex>
#include <string>
#include <vector>

#include "base/log.h"
#include "base/settings.h"

namespace {

class LogOfFailures : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        lines_.clear();
        qm::set_log_sink([this](std::string_view line) {
            const std::lock_guard alone(mutex_);
            lines_.emplace_back(line);
        });
    }
    void OnTestEnd(const testing::TestInfo& test) override {
        qm::set_log_sink({});
        const std::lock_guard alone(mutex_);
        if (!test.result()->Failed()) return;
        for (const std::string& line : lines_) std::puts(line.c_str());
    }

    std::mutex mutex_;
    std::vector<std::string> lines_;
};

} // namespace

int main(int count, char** words) {
    testing::InitGoogleTest(&count, words);
    if (!qm::flag_setting("QM_TEST_LOG", false)) {
        testing::UnitTest::GetInstance()->listeners().Append(new LogOfFailures); // which then owns it
    }
    return RUN_ALL_TESTS();
}
