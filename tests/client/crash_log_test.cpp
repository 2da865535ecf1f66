/*
 * Tests how run_logging_crashes turns what its callable throws into an exit code and a block in
 * the log, and what a deadly signal leaves there. The first test calls it in this process; the
 * others need a death test's child, which really ends. The parent can still read the child's log,
 * since both use the folder made beforehand.
 */
#include "client/crash_log.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <csignal>

#include "base/temp_folder.h"

namespace qm {
namespace {

TEST(CrashLog, AFailureLeavesOneBlockAndANonZeroCode) {
    const test::TempFolder folder;
    const fs::path log = folder / "error.log";
    EXPECT_EQ(run_logging_crashes([] {}, log), 0);
    EXPECT_FALSE(fs::exists(log));

    const auto fail = [] {
        try {
            throw std::invalid_argument("no map\nat all");
        } catch (...) {
            std::throw_with_nested(std::runtime_error("the town can't be shown"));
        }
    };
    EXPECT_EQ(run_logging_crashes(fail, log), 1);
    EXPECT_THAT(*read_file(log), testing::ContainsRegex("^\n\\[[0-9]+\\] .*runtime_error.*: the town can't be shown\n"
                                                        "  because of std::invalid_argument: no map.*at all\n$"));
    // An int is no std::exception, and the log's folder doesn't exist, yet the code must still be
    // 1.
    EXPECT_EQ(run_logging_crashes([] { throw 7; }, folder / "missing" / "error.log"), 1);
}

TEST(CrashLogDeathTest, ADeadlySignalLeavesTheStack) {
    const test::TempFolder folder;
    const fs::path log = folder / "error.log";
    EXPECT_DEATH(run_logging_crashes([] { std::abort(); }, log), "deadly signal SIGABRT");
    EXPECT_THAT(read_file(log).value_or(""),
                testing::ContainsRegex("^\n\\[[0-9]+\\] deadly signal SIGABRT\n(.*0x.*\n){3}"));
}

TEST(CrashLogDeathTest, ATerminalThatIsHaltedKeepsNobody) {
    const test::TempFolder folder;
    const auto run = [&](void (*fail)()) {
        int ends[2];
        if (::pipe(ends) != 0 || ::dup2(ends[1], STDERR_FILENO) < 0) std::abort();
        // Nobody reads this pipe, and 64 KiB fill it on Linux, so the next write to stderr blocks.
        // The thrown 7 must still give code 1, and the abort must end by SIGALRM.
        const std::string full(65'536, ' ');
        if (::write(ends[1], full.data(), full.size()) < 0) std::abort();
        std::exit(run_logging_crashes(fail, folder / "error.log"));
    };
    EXPECT_EXIT(run([] { throw 7; }), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(run([] { std::abort(); }), testing::KilledBySignal(SIGALRM), "");
}

} // namespace
} // namespace qm
