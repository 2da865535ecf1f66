/*
 * Stores the hour of the game's day together with the wall time of writing, and on reading moves
 * that hour on by the time that has passed since. Without a save folder neither function does
 * anything.
 */
#include "net/picture/clock_memory.h"

#include <cmath>

#include "base/log.h"

namespace qm {
namespace {

fs::path memory(const fs::path& save_folder) { return save_folder / "world_time.json"; }
double seconds(WallTime wall) { return std::chrono::duration<double>(wall.time_since_epoch()).count(); }

} // namespace

void remember_clock(const fs::path& save_folder, const ClockReading& clock, Tick now, WallTime wall) {
    if (save_folder.empty()) return;
    guarded("[TIME][WARN]", [&] {
        // The hour is worked out for `now` and stamped with `wall`, so both must be taken at the
        // same moment.
        const json::object record{{"time", clock.at(now)}, {"ts", seconds(wall)}};
        fs::create_directories(save_folder);
        write_atomically(memory(save_folder), write_json(record));
    });
}

std::optional<ClockReading> remembered_clock(const fs::path& save_folder, Tick now, WallTime wall) {
    if (save_folder.empty()) return std::nullopt;
    std::optional<ClockReading> clock;
    guarded("[TIME][WARN]", [&] {
        const auto text = read_file(memory(save_folder));
        if (!text) return;
        const json::value record = parse_json(*text);
        if (!record.is_object() || !record.get_object().contains("time")) return;
        // Never negative: with a "ts" of 1000 and a wall clock set back to 900, 0 seconds have
        // passed. A missing "ts" gives 0 too.
        const double passed = std::max(0.0, seconds(wall) - real_or(record.get_object(), "ts", seconds(wall)));
        const double then = real_or(record.get_object(), "time", 0);
        // Both parts are wrapped to one day, and their sum once more: 0.9 of a day and 0.3 of a
        // day make 1.2, which becomes 0.2.
        clock = ClockReading{std::fmod(std::fmod(then, ClockReading::SECONDS_OF_DAY) +
                                           std::fmod(passed * ClockReading::PACE, ClockReading::SECONDS_OF_DAY),
                                       ClockReading::SECONDS_OF_DAY),
                             now};
    });
    return clock;
}

} // namespace qm
