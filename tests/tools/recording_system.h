/*
 * Answers in place of the real system and keeps a list of what was asked. The kind given at the
 * start decides whether shell() or activity() hands out this same object; the other one is null.
 * Calls that act or ask whether something is there go through record, which notes them as text and
 * then throws or answers by the sets that the test has filled.
 */
#pragma once

#include <fmt/format.h>

#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/system.h"

namespace qm {

// Plays Windows or Android: it writes down what is asked of the shell and of the activity, does none of it, and fails
// where the test says so.
class RecordingSystem final : public System, private Shell, private Activity {
public:
    explicit RecordingSystem(Kind played) : kind_(played) {
        if (played == Kind::android) told_version = Version{13, 0, 33};
    }

    // --- What it answers. ---

    std::optional<Version> told_version = Version{10, 0, 22'631};
    fs::path program = native_system().program_file(), user;
    std::int64_t shell_result = 42;
    std::optional<int> landscape = 6;
    // request_orientation writes here, so a later question gets the orientation last asked for.
    int orientation = -1;
    // A call that begins with one of these throws; one that asks whether something is there answers no.
    std::set<std::string> failing, missing;

    // --- What it was asked. ---

    std::vector<std::string> calls;
    Script last_script;

    Kind kind() const override { return kind_; }
    std::optional<Version> version() const override { return told_version; }
    fs::path program_file() const override { return program; }
    std::int64_t process_id() const override { return 4711; }
    fs::path user_folder() const override { return user; }
    Shell* shell() override { return kind_ == Kind::windows ? this : nullptr; }
    Activity* activity() override { return kind_ == Kind::android ? this : nullptr; }

private:
    bool record(const std::string& call) {
        // Noted before it can throw, so a refused call is in the list, too. `failing` goes by
        // beginnings, `missing` by the whole text of a call.
        calls.push_back(call);
        for (const std::string& beginning : failing) {
            if (call.starts_with(beginning)) throw std::runtime_error("refused");
        }
        return !missing.contains(call);
    }
    // The first name belongs to the lowest bit: for start, flags of 5 give " no_window detached".
    // Bits beyond the names are ignored.
    static std::string names(unsigned flags, std::initializer_list<const char*> by_bit) {
        std::string text;
        for (const char* flag : by_bit) {
            if (flags & 1) text += fmt::format(" {}", flag);
            flags >>= 1;
        }
        return text;
    }

    std::int64_t open(const Script& script) override {
        // Kept before record, so the test can look at the script even if the call throws.
        last_script = script;
        record("open " + script.name);
        return shell_result;
    }
    void start(const Script& script, unsigned flags) override {
        last_script = script;
        // The full stop closes the flags, so that a beginning in `failing` can mean exactly
        // "no_window." and not also "no_window new_group.".
        record("start " + script.name + names(flags, {"no_window", "new_group", "detached", "breakaway"}) + '.');
    }

    std::optional<int> sensor_landscape() override { return landscape; }
    // Runs the steps at once on the caller's thread. Their calls stand between the two marks,
    // which shows a test what was done inside.
    bool run_on_ui_thread(std::function<void()> steps) override {
        if (!record("ui thread")) return false;
        steps();
        calls.push_back("ui thread ends");
        return true;
    }
    bool exists() override { return record("activity"); }
    int requested_orientation() override { return orientation; }
    void request_orientation(int wished) override {
        record(fmt::format("orientation {}", wished));
        // Not reached if record throws, so a refused request leaves the old orientation.
        orientation = wished;
    }
    bool has_window() override { return record("window"); }
    void set_window_flag(WindowFlag flag, bool on) override {
        record(fmt::format("{} {}", on ? "add" : "clear",
                           flag == WindowFlag::fullscreen ? "fullscreen" : "force_not_fullscreen"));
    }
    void set_system_ui(unsigned flags) override {
        record("system ui" + names(flags, {"layout_stable", "layout_hide_navigation", "layout_fullscreen",
                                           "hide_navigation", "fullscreen", "immersive_sticky"}));
    }
    void use_cutout_at_short_edges() override { record("cutout"); }

    Kind kind_;
};

} // namespace qm
