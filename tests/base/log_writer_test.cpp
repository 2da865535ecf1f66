/*
 * Runs the log against pipes that are read late, never, or by nobody, against closed streams and
 * against a crash. The program must neither hang nor change its exit code for the sake of its log.
 * The cases that replace standard streams or end the process run in a child, through EXPECT_EXIT
 * and EXPECT_DEATH.
 */
#include "base/log_writer.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <future>

#include "base/fault_watch.h"
#include "base/log.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

std::string read_all(int file) {
    std::string text, part(65'536, '\0');
    // read gives 0 only when every writing end of the pipe is closed, so the caller has to close
    // its own before it waits for this.
    for (ssize_t length = 0; (length = ::read(file, part.data(), part.size())) > 0;) {
        text.append(part, 0, static_cast<std::size_t>(length));
    }
    return text;
}

TEST(LogWriter, WaitsForNobodyWhoReadsSlowly) {
    constexpr int LINES = 100'000;
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    std::FILE* out = ::fdopen(ends[1], "w");
    std::future<std::string> read;
    {
        const LogWriter writer(out);
        for (int i = 0; i < LINES; ++i) log_line("{:99}", i); // 10 MB, which nobody reads
        // Reading starts after the last line was logged, so a log_line that waited for the pipe
        // would hang the loop above.
        read = std::async(std::launch::async, [&] { return read_all(ends[0]); });
    }
    // This closes the writing end. Without it read_all would never see the end, and read.get()
    // would wait forever.
    std::fclose(out);
    const std::string text = read.get();
    ::close(ends[0]);
    EXPECT_TRUE(text.starts_with(fmt::format("{:99}\n{:99}\n", 0, 1)));
    // Starting at size - 2 skips the newline that ends the text, so the one found is that before
    // the last line.
    const std::string_view last = std::string_view(text).substr(text.rfind('\n', text.size() - 2) + 1);
    // The notice about missing lines is a line too, and is not counted.
    const auto written = std::count(text.begin(), text.end(), '\n') - 1;
    EXPECT_EQ(last,
              fmt::format("[LOG][WARN] {} lines are missing here: nobody read the log in time.\n", LINES - written));
    EXPECT_LT(written, LINES / 2);
}

TEST(LogWriterDeathTest, AProgramEndsAsItWouldWhoeverReadsItsLog) {
    const auto run = [](bool reader_has_gone) {
        int ends[2];
        if (::pipe(ends) != 0 || ::dup2(ends[1], STDOUT_FILENO) < 0) std::abort();
        if (reader_has_gone) ::close(ends[0]);
        std::exit(run_with_log([] {
            for (int i = 0; i < 2'000; ++i) log_line("{:99}", i); // more than a pipe holds
            return 7;
        }));
    };
    EXPECT_EXIT(run(true), testing::ExitedWithCode(7), "");
    EXPECT_EXIT(run(false), testing::ExitedWithCode(7), "");
}

// The next file that the program opens would take the log, or what it reads would come from there.
TEST(LogWriterDeathTest, ClosedStreamsLeadNowhere) {
    const auto run = [] {
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) ::close(stream);
        // dup takes the lowest free descriptor. A result above 2 shows that all three standard
        // ones are in use again.
        std::exit(run_with_log([] { return ::dup(STDOUT_FILENO) > STDERR_FILENO ? 7 : 1; }));
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(7), "");
}

TEST(LogWriterDeathTest, ACrashLeavesTheLinesBeforeIt) {
    const test::TempFolder folder;
    const auto crash = [&] {
        ::dup2(STDERR_FILENO, STDOUT_FILENO); // which is what the test sees
        run_with_log([&]() -> int {
            const FaultWatch watch(folder / "error.log");
            log_line("the last line");
            std::abort();
        });
    };
    EXPECT_DEATH(crash(), "the last line");
}

} // namespace
} // namespace qm
