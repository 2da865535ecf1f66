#include "base/fault_watch.h"

#include <fmt/format.h>

#include <array>
#include <csignal>
#include <cstdint>

#include "base/clock.h"
#include "base/wide_windows.h"

namespace qm {

// By the time of a fault anything may be broken, so nothing here asks for memory.
struct FaultWatch::State {
    explicit State(const fs::path& crash_log) : file(crash_log) {
        watching = this;
        ULONG for_the_report = 64 * 1024; // which is also written when the stack was used up
        SetThreadStackGuarantee(&for_the_report);
        filter_before = SetUnhandledExceptionFilter(die);
        abort_before = std::signal(SIGABRT, die_of_abort);
    }
    ~State() {
        std::signal(SIGABRT, abort_before);
        SetUnhandledExceptionFilter(filter_before);
        watching = nullptr;
    }
    State(const State&) = delete;
    State& operator=(const State&) = delete;

    static LONG WINAPI die(EXCEPTION_POINTERS* fault) {
        const EXCEPTION_RECORD& record = *fault->ExceptionRecord;
        watching->write(record.ExceptionCode, record.ExceptionAddress);
        return EXCEPTION_CONTINUE_SEARCH; // it ends as it would have
    }
    static void die_of_abort(int) { watching->write(0, nullptr); }

    void write(DWORD code, void* place) const {
        const HANDLE log = CreateFileW(file.c_str(), FILE_APPEND_DATA, FILE_SHARE_READ, nullptr, OPEN_ALWAYS,
                                       FILE_ATTRIBUTE_NORMAL, nullptr);
        std::array<char, 128> line;
        const auto tell = [&](const char* end) {
            DWORD ignored = 0;
            const auto length = static_cast<DWORD>(end - line.data());
            for (const HANDLE target : {log, GetStdHandle(STD_ERROR_HANDLE)}) {
                WriteFile(target, line.data(), length, &ignored, nullptr);
            }
        };
        const auto now = to_epoch_ms(wall_now());
        tell(code ? fmt::format_to(line.data(), "\n[{}] deadly exception {:#x}\n", now, code)
                  : fmt::format_to(line.data(), "\n[{}] deadly signal SIGABRT\n", now));
        std::array<void*, 62> frames;
        const USHORT depth = CaptureStackBackTrace(0, static_cast<DWORD>(frames.size()), frames.data(), nullptr);
        if (place) tell(fmt::format_to(line.data(), "{:#x}\n", linked_address(place)));
        for (USHORT i = 0; i < depth; ++i) tell(fmt::format_to(line.data(), "{:#x}\n", linked_address(frames[i])));
        Sleep(100); // another thread is still writing the log
    }

    // The program lies elsewhere in memory each time; `addr2line` wants the place for which it was linked.
    static std::uintptr_t linked_address(void* place) {
        constexpr std::uintptr_t LINKED_AT = 0x1'4000'0000;
        return reinterpret_cast<std::uintptr_t>(place) - reinterpret_cast<std::uintptr_t>(GetModuleHandleW(nullptr)) +
               LINKED_AT;
    }

    static inline const State* watching = nullptr; // a handler is given nothing else
    const fs::path file;
    LPTOP_LEVEL_EXCEPTION_FILTER filter_before = nullptr;
    void (*abort_before)(int) = SIG_DFL;
};

FaultWatch::FaultWatch(const fs::path& crash_log) : state_(std::make_unique<State>(crash_log)) {}
FaultWatch::~FaultWatch() = default;

} // namespace qm
