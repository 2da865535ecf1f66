/*
 * Takes over the log as its sink and gathers lines in memory, while `write` puts them out in
 * batches, so that whoever logs need not wait for a slow reader. At the end the rest is written,
 * but the program gives that no more than two seconds.
 */
#include "base/log_writer.h"

#include <chrono>
#include <cstdlib>
#include <future>
#include <optional>
#include <utility>

#include "base/log.h"
#include "base/system.h"

namespace qm {

LogWriter::LogWriter(std::FILE* out) : out_(out) {
    set_log_sink([this](std::string_view line) { add(line); });
}

LogWriter::~LogWriter() {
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
        // After the first line left out, later ones are left out too until the batch is taken, so
        // that the notice stands where the gap is.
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
        // Ends only with nothing waiting, so lines added before the end are still written.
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

int run_with_log(const std::function<int()>& program) {
    secure_standard_streams();
    std::optional<LogWriter> log(stdout);
    const int exit_code = program();
    say_last_words(exit_code, [&] { log.reset(); });
    return exit_code;
}

void say_last_words(int exit_code, const std::function<void()>& say) {
    // The destructor of this future waits for its thread, so a mere return could hang.
    const std::future<void> said = std::async(std::launch::async, say);
    // Whatever is kinder than this, such as exit(), would wait for the same reader.
    if (said.wait_for(std::chrono::seconds(2)) != std::future_status::ready) std::_Exit(exit_code);
}

} // namespace qm
