// All that the programs ask of the operating system and that differs from one to the next. Each system has one file
// with its form of this, such as system_linux.cpp. What is decided from the answers is ordinary code above it, which
// runs on every system, so the tests can play the others (tests/tools/recording_system.h).
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace qm {

// How Windows starts a command script. Every call throws when it fails.
class Shell {
public:
    // No path and no name of the player's is ever part of a command: the script is started by its bare name.
    struct Script {
        std::filesystem::path folder; // in which it lies, and its working folder
        std::string name;
        std::vector<std::pair<std::string, std::string>> variables; // UTF-8, added to the environment that it inherits
    };
    // How a process is made. The numbers are ours; a system's form translates them.
    enum Flag : unsigned { no_window = 1, new_process_group = 2, detached_process = 4, breakaway_from_job = 8 };

    virtual ~Shell() = default;
    // Opens the script with a hidden window. Returns the shell's own result: above 32 is success.
    virtual std::int64_t open(const Script& script) = 0;
    // Runs the script in the command interpreter, without waiting for its end.
    virtual void start(const Script& script, unsigned flags) = 0;
};

// The application's activity on Android, and its window. Every call throws when it fails.
class Activity {
public:
    // The numbers of the flags are ours; a system's form translates them.
    enum class WindowFlag { force_not_fullscreen, fullscreen };
    enum UiFlag : unsigned {
        layout_stable = 1,
        layout_hide_navigation = 2,
        layout_fullscreen = 4,
        hide_navigation = 8,
        fullscreen = 16,
        immersive_sticky = 32,
    };

    virtual ~Activity() = default;
    // The system's number for landscape either way up, as the sensor says; nothing when it doesn't tell.
    virtual std::optional<int> sensor_landscape() = 0;
    // Runs the steps on the thread that owns the window, now or later. False when there is no way there.
    virtual bool run_on_ui_thread(std::function<void()> steps) = 0;

    // The calls from here on belong on the thread that owns the window. An application may be without activity or
    // window for a while.
    virtual bool exists() = 0;
    virtual int requested_orientation() = 0;
    virtual void request_orientation(int orientation) = 0;
    virtual bool has_window() = 0;
    virtual void set_window_flag(WindowFlag flag, bool on) = 0;
    virtual void set_system_ui(unsigned flags) = 0;
    // Lets the picture reach into a notch in the short edges of the screen.
    virtual void use_cutout_at_short_edges() = 0;
};

class System {
public:
    enum class Kind { gnu_linux, windows, android };
    struct Version {
        int first = 0, second = 0;
        int build = 0; // on Android the level of its SDK
    };

    virtual ~System() = default;
    virtual Kind kind() const = 0;
    // "linux", "windows" or "android".
    std::string_view name() const;
    virtual std::optional<Version> version() const = 0;

    // The running program's own file; empty when the system doesn't tell.
    virtual std::filesystem::path program_file() const = 0;
    virtual std::int64_t process_id() const = 0;
    // Where programs keep what belongs to this user; empty when he has no such place.
    virtual std::filesystem::path user_folder() const = 0;

    // Only Windows has a shell and only Android an activity; elsewhere these are nullptr.
    virtual Shell* shell() { return nullptr; }
    virtual Activity* activity() { return nullptr; }
};

// The system that the program was built for.
System& native_system();

// From now on the log may be written whoever reads it. Where its reader has gone, that fails and nothing more, also
// where the system would end the writer; and where whoever started the program has closed its standard streams, it
// leads nowhere.
void secure_standard_streams();

// Whether this is Android: the system says so itself, or has an activity, or Android's launcher has left its marks in
// the environment.
bool runs_on_android(System& system);

} // namespace qm
