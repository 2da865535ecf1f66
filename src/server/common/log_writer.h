#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdio>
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

} // namespace qm
