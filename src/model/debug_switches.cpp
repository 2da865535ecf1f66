/*
 * Reads the debug switches from the settings and writes the movement trace. They are read at the
 * first call of debug_switches and kept until the program ends, so a setting changed later has no
 * effect.
 */
#include "model/debug_switches.h"

#include <fstream>

#include "base/clock.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"

namespace qm {

DebugSwitches DebugSwitches::from_environment() {
    return {.move_verbose = flag_setting("QM_DEBUG_MOVE_VERBOSE", false),
            .self_updates = flag_setting("QM_DEBUG_SELF_UPDATES", false),
            .net_verbose = flag_setting("QM_DEBUG_NET_VERBOSE", false),
            .sprite_load = flag_setting("QM_DEBUG_SPRITE_LOAD", false),
            .remote_trace = flag_setting("QM_DEBUG_REMOTE_TRACE", false),
            .trace_only = std::string(trim(text_setting("QM_DEBUG_REMOTE_TRACE_PID", ""))),
            .trace_file = text_setting("QM_DEBUG_REMOTE_TRACE_FILE", "remote_move_trace.log")};
}

void DebugSwitches::trace(std::string_view player_id, std::string_view message) const {
    // trace doesn't look at remote_trace itself; the remote_trace template does that before it
    // formats the message.
    if (!trace_only.empty() && !equal_ignoring_case(trace_only, player_id)) return;
    const std::string line = fmt::format("[MOVE][TRACE][{}][pid={}] {}", to_epoch_ms(wall_now()), player_id, message);
    write_log_line(line);
    // The file is opened and closed again for each line. If it can't be opened, the line is
    // missing there and nothing is thrown.
    std::ofstream(trace_file, std::ios::app) << escape_control(line) << '\n';
}

const DebugSwitches& debug_switches() {
    static const DebugSwitches SWITCHES = DebugSwitches::from_environment();
    return SWITCHES;
}

} // namespace qm
