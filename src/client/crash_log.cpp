#include "client/crash_log.h"

#include <cxxabi.h>
#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <memory>
#include <string>
#include <typeinfo>

#include "base/clock.h"
#include "base/fault_watch.h"
#include "base/log_writer.h"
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
    constexpr int EXIT_CODE = 1;
    say_last_words(EXIT_CODE,
                   [&] { std::fputs(("\n[CRITICAL] An unhandled exception occurred:\n" + what).c_str(), stderr); });
    return EXIT_CODE;
}

} // namespace

int run_logging_crashes(const std::function<void()>& program, const fs::path& crash_log) {
    const FaultWatch watch(crash_log);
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
