#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdio>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

namespace qm {

// The log, written by a thread of its own. Whoever reads it may be slow, such as a terminal that somebody has halted,
// and the game doesn't wait for him: lines that find no room are left out, and their number is written.
class LogWriter {
public:
    // Takes the log over for as long as it lives.
    explicit LogWriter(std::FILE* out);
    // Waits until everything is written.
    ~LogWriter();
    LogWriter(const LogWriter&) = delete;
    LogWriter& operator=(const LogWriter&) = delete;

private:
    static constexpr std::size_t MOST_WAITING = 2'000'000; // bytes

    void add(std::string_view line);
    void write();

    std::FILE* out_;
    std::mutex mutex_;
    std::condition_variable news_;
    std::string waiting_;
    std::size_t left_out_ = 0; // lines, behind those that wait
    bool ending_ = false;
    std::thread thread_{[this] { write(); }};
};

// Runs a whole program with its log on standard output, and returns its exit code. Whoever reads the log may go or
// sleep: the program goes on, and ends when it would.
int run_with_log(const std::function<int()>& program);

// Does what a program does last, such as waiting until its log is written. A reader who sleeps would keep it for ever,
// so after two seconds the program ends on the spot, with this exit code.
void say_last_words(int exit_code, const std::function<void()>& say);

} // namespace qm
