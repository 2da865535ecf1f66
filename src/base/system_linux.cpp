#include <fcntl.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "base/environment.h"
#include "base/files.h"
#include "base/settings.h"
#include "base/system.h"

namespace qm {
namespace {

class LinuxSystem final : public System {
public:
    Kind kind() const override { return Kind::gnu_linux; }

    std::optional<Version> version() const override {
        utsname kernel;
        Version found;
        const bool read = ::uname(&kernel) == 0 &&
                          std::sscanf(kernel.release, "%d.%d.%d", &found.first, &found.second, &found.build) >= 2;
        return read ? std::optional(found) : std::nullopt;
    }

    fs::path program_file() const override {
        std::error_code unknown;
        return fs::read_symlink("/proc/self/exe", unknown);
    }

    std::int64_t process_id() const override { return ::getpid(); }

    fs::path user_folder() const override {
        const fs::path own = text_setting("XDG_DATA_HOME", ""), home = text_setting("HOME", "");
        if (own.is_absolute()) return own;
        return home.empty() ? home : home / ".local" / "share";
    }
};

} // namespace

std::optional<std::string> environment_variable(const char* name) {
    const char* set = std::getenv(name);
    return set ? std::optional<std::string>(set) : std::nullopt;
}

bool set_environment_variable(const std::string& name, const std::string& value) {
    return ::setenv(name.c_str(), value.c_str(), 1) == 0;
}

System& native_system() {
    static LinuxSystem system;
    return system;
}

void secure_standard_streams() {
    // Programs that this one starts, such as a browser, would inherit SIG_IGN, but no function.
    std::signal(SIGPIPE, [](int) {});
    // A closed one would be the next file that is opened, such as the line to the screen.
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
        if (::fcntl(stream, F_GETFD) < 0) ::open("/dev/null", O_RDWR);
    }
}

} // namespace qm
