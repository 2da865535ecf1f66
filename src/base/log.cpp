/*
 * Escapes each line, counts its bytes for the calling thread and hands it to the sink, or to
 * standard output when none is set.
 */
#include "base/log.h"

#include <cstdio>
#include <memory>
#include <mutex>

#include "base/log_volume.h"
#include "base/text.h"

namespace qm {
namespace {

using Sink = std::function<void(std::string_view)>;

std::mutex sink_guard;
std::shared_ptr<const Sink> sink;
thread_local std::size_t volume = 0;

} // namespace

void set_log_sink(std::function<void(std::string_view line)> new_sink) {
    // Declared before the lock, so the former sink is destroyed only after the lock is released.
    auto next = new_sink ? std::make_shared<const Sink>(std::move(new_sink)) : nullptr;
    const std::scoped_lock lock(sink_guard);
    sink.swap(next);
}

void write_log_line(std::string_view line) {
    std::string text = escape_control(line);
    volume += text.size();
    std::shared_ptr<const Sink> target;
    {
        const std::scoped_lock lock(sink_guard);
        target = sink;
    }
    // Called outside the lock, so a sink may log, too; the copy keeps it alive if it is replaced
    // meanwhile.
    if (target) {
        (*target)(text);
        return;
    }
    text += '\n';
    std::fwrite(text.data(), 1, text.size(), stdout);
    std::fflush(stdout); // a log in a pipe would otherwise lose its last words in a crash
}

std::size_t logged_bytes() { return volume; }

} // namespace qm
