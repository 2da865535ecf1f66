#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

namespace qm {

// What the client logs beyond the usual, for whoever hunts a fault. `--help` names the settings.
struct DebugSwitches {
    bool move_verbose = false, self_updates = false, net_verbose = false, sprite_load = false;
    bool remote_trace = false;
    std::string trace_only; // the id of one player, in any letter case; empty for all
    std::string trace_file;

    static DebugSwitches from_environment();
    // One line about somebody else's movement, to the log and to `trace_file`.
    void trace(std::string_view player_id, std::string_view message) const;
};

// The switches as they were set when somebody first asked for them.
const DebugSwitches& debug_switches();

// Costs nothing while the trace is off.
template <class... Args>
void remote_trace(std::string_view player_id, fmt::format_string<Args...> format, Args&&... args) {
    const DebugSwitches& debug = debug_switches();
    if (debug.remote_trace) debug.trace(player_id, fmt::format(format, std::forward<Args>(args)...));
}

} // namespace qm
