/*
 * Stands between the program's log calls and a stream that may block: add() puts lines into a
 * buffer under the mutex, and write(), on its own thread, takes the whole buffer and prints it.
 */
#include "server/common/log_writer.h"

#include <utility>

#include "base/log.h"

namespace qm {

LogWriter::LogWriter(std::FILE* out) : out_(out) {
    set_log_sink([this](std::string_view line) { add(line); });
}

LogWriter::~LogWriter() {
    // First of all, so that no new lines come in while the rest is written.
    set_log_sink({});
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    news_.notify_one();
    thread_.join();
}

void LogWriter::add(std::string_view line) {
    {
        const std::lock_guard lock(mutex_);
        // After one loss all lines are dropped until the next write, so the gap is in one place.
        if (left_out_ > 0 || waiting_.size() + line.size() > MOST_WAITING) {
            ++left_out_;
            return;
        }
        waiting_.append(line) += '\n';
    }
    news_.notify_one();
}

void LogWriter::write() {
    std::unique_lock lock(mutex_);
    while (true) {
        news_.wait(lock, [this] { return ending_ || !waiting_.empty(); });
        if (waiting_.empty()) return;
        std::string text = std::exchange(waiting_, {});
        if (const std::size_t missing = std::exchange(left_out_, 0)) {
            text += fmt::format("[LOG][WARN] {} lines are missing here: nobody read the log in time.\n", missing);
        }
        lock.unlock();
        std::fwrite(text.data(), 1, text.size(), out_);
        std::fflush(out_);
        lock.lock();
    }
}

} // namespace qm
