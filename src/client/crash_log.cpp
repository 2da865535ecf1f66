#include "client/crash_log.h"

#include <cxxabi.h>
#include <execinfo.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "base/clock.h"
#include "base/text.h"

namespace qm {
namespace {

std::string type_name(const std::exception& error) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(typeid(error).name(), nullptr, nullptr, &status), std::free);
    return name ? name.get() : typeid(error).name();
}

std::string describe(const std::exception& error) {
    std::string text = fmt::format("{}: {}\n", type_name(error), escape_control(error.what()));
    try {
        std::rethrow_if_nested(error);
    } catch (const std::exception& cause) {
        text += "  because of " + describe(cause);
    } catch (...) {
        text += "  because of something unknown\n";
    }
    return text;
}

int report(const std::string& what, const fs::path& crash_log) {
    std::ofstream(crash_log, std::ios::app) << fmt::format("\n[{}] {}", to_epoch_ms(wall_now()), what);
    std::fputs(("\n[CRITICAL] An unhandled exception occurred:\n" + what).c_str(), stderr);
    return 1;
}

// While it lives, a signal that ends the program first leaves a block with the stack. By then anything may be broken,
// the heap and the stack too, so all that the handler needs lies ready.
class DeadlySignals {
public:
    explicit DeadlySignals(const fs::path& crash_log) : file_(crash_log.string()) {
        void* frame = nullptr;
        backtrace(&frame, 1); // its first call loads a library
        watching_ = this;
        const stack_t spare{.ss_sp = spare_stack_.data(), .ss_flags = 0, .ss_size = spare_stack_.size()};
        sigaltstack(&spare, &stack_before_);
        struct sigaction action {};
        action.sa_handler = die;
        action.sa_flags = SA_ONSTACK;
        for (std::size_t i = 0; i < SIGNALS.size(); ++i) sigaction(SIGNALS[i].number, &action, &before_[i]);
    }
    ~DeadlySignals() {
        restore();
        sigaltstack(&stack_before_, nullptr);
        watching_ = nullptr;
    }
    DeadlySignals(const DeadlySignals&) = delete;
    DeadlySignals& operator=(const DeadlySignals&) = delete;

private:
    struct Signal {
        int number;
        const char* name;
    };
    static constexpr std::array<Signal, 5> SIGNALS{
        {{SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"}, {SIGFPE, "SIGFPE"}, {SIGILL, "SIGILL"}, {SIGABRT, "SIGABRT"}}};

    void restore() const {
        for (std::size_t i = 0; i < SIGNALS.size(); ++i) sigaction(SIGNALS[i].number, &before_[i], nullptr);
    }

    static void die(int number) {
        watching_->restore();
        const char* name = "";
        for (const Signal& signal : SIGNALS) {
            if (signal.number == number) name = signal.name;
        }
        std::array<char, 96> heading;
        const char* end = fmt::format_to(heading.data(), "\n[{}] deadly signal {}\n", to_epoch_ms(wall_now()), name);
        std::array<void*, 64> frames;
        const int depth = backtrace(frames.data(), static_cast<int>(frames.size()));
        const int log = open(watching_->file_.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666);
        for (const int file : {log, STDERR_FILENO}) {
            if (write(file, heading.data(), static_cast<std::size_t>(end - heading.data())) < 0) continue;
            backtrace_symbols_fd(frames.data(), depth, file);
        }
        raise(number); // it ends as it would have, with its core dump
    }

    static inline const DeadlySignals* watching_ = nullptr; // a handler is given nothing else
    const std::string file_;
    std::vector<char> spare_stack_ = std::vector<char>(256 * 1024);
    stack_t stack_before_{};
    std::array<struct sigaction, SIGNALS.size()> before_{};
};

} // namespace

int run_logging_crashes(const std::function<void()>& program, const fs::path& crash_log) {
    const DeadlySignals signals(crash_log);
    try {
        program();
        return 0;
    } catch (const std::exception& error) {
        return report(describe(error), crash_log);
    } catch (...) {
        return report("something unknown\n", crash_log);
    }
}

} // namespace qm
