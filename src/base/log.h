// The log: plain lines that begin with a chain of tags, most general first and severity last, as in
// "[NET][SEND][DROP] ...". Whoever runs the program decides where they go.
#pragma once

#include <fmt/format.h>

#include <exception>
#include <functional>
#include <string>
#include <string_view>

namespace qm {

// Replaces standard output as the place for log lines; an empty function restores it.
void set_log_sink(std::function<void(std::string_view line)> sink);
// One call writes one line: control characters become escapes, so that text from outside can't forge another.
void write_log_line(std::string_view line);

template <class... Args>
void log_line(fmt::format_string<Args...> format, Args&&... args) {
    write_log_line(fmt::format(format, std::forward<Args>(args)...));
}

// Runs a step that may fail without stopping the rest: a packet, an event, a panel, a loader. Says whether it worked.
template <class Step>
bool guarded(std::string_view tag, Step&& step) {
    try {
        std::forward<Step>(step)();
        return true;
    } catch (const std::exception& error) {
        log_line("{} {}", tag, error.what());
        return false;
    }
}

} // namespace qm
