#include "base/fault_watch.h"

#include <execinfo.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <ctime>
#include <string>
#include <vector>

#include "base/clock.h"

namespace qm {
namespace {

struct Signal {
    int number;
    const char* name;
};
constexpr std::array<Signal, 5> SIGNALS{
    {{SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"}, {SIGFPE, "SIGFPE"}, {SIGILL, "SIGILL"}, {SIGABRT, "SIGABRT"}}};

} // namespace

// By the time of a signal anything may be broken, the heap and the stack too, so all that the handler needs lies ready.
struct FaultWatch::State {
    explicit State(const fs::path& crash_log) : file(crash_log.string()) {
        void* frame = nullptr;
        backtrace(&frame, 1); // its first call loads a library
        watching = this;
        const stack_t spare{.ss_sp = spare_stack.data(), .ss_flags = 0, .ss_size = spare_stack.size()};
        sigaltstack(&spare, &stack_before);
        struct sigaction action {};
        action.sa_handler = die;
        action.sa_flags = SA_ONSTACK;
        for (std::size_t i = 0; i < SIGNALS.size(); ++i) sigaction(SIGNALS[i].number, &action, &before[i]);
    }
    ~State() {
        restore();
        sigaltstack(&stack_before, nullptr);
        watching = nullptr;
    }
    State(const State&) = delete;
    State& operator=(const State&) = delete;

    void restore() const {
        for (std::size_t i = 0; i < SIGNALS.size(); ++i) sigaction(SIGNALS[i].number, &before[i], nullptr);
    }

    static void die(int number) {
        watching->restore();
        alarm(2); // ends it where it would wait for ever, such as for a terminal that somebody has halted
        const char* name = "";
        for (const Signal& signal : SIGNALS) {
            if (signal.number == number) name = signal.name;
        }
        std::array<char, 96> heading;
        const char* end = fmt::format_to(heading.data(), "\n[{}] deadly signal {}\n", to_epoch_ms(wall_now()), name);
        std::array<void*, 64> frames;
        const int depth = backtrace(frames.data(), static_cast<int>(frames.size()));
        const int log = open(watching->file.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666);
        for (const int target : {log, STDERR_FILENO}) {
            if (write(target, heading.data(), static_cast<std::size_t>(end - heading.data())) < 0) continue;
            backtrace_symbols_fd(frames.data(), depth, target);
        }
        constexpr timespec MOMENT{.tv_sec = 0, .tv_nsec = 100'000'000};
        nanosleep(&MOMENT, nullptr); // another thread is still writing the log
        alarm(0);
        raise(number); // it ends as it would have, with its core dump
    }

    static inline const State* watching = nullptr; // a handler is given nothing else
    const std::string file;
    std::vector<char> spare_stack = std::vector<char>(256 * 1024);
    stack_t stack_before{};
    std::array<struct sigaction, SIGNALS.size()> before{};
};

FaultWatch::FaultWatch(const fs::path& crash_log) : state_(std::make_unique<State>(crash_log)) {}
FaultWatch::~FaultWatch() = default;

} // namespace qm
