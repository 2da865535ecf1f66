/*
 * Stores clock and weather together in one JSON object and hands them back at the start. `recall`
 * has to come before the first `update`: `next_` begins at its zero value, so that call already
 * writes the present state over the file.
 */
#include "server/realm/world_file.h"

#include "base/log.h"

namespace qm {
namespace {

constexpr auto EVERY = std::chrono::minutes(5);
constexpr fs::perms FOR_THE_SERVER = fs::perms::owner_read | fs::perms::owner_write;

} // namespace

void WorldFile::recall(WorldClock& clock, Weather& weather, Tick now) const {
    guarded("[WORLD][WARN] The hour and the season begin anew:", [&] {
        const std::optional<json::value> stored = read_json_file(path_);
        if (!stored || !stored->is_object()) return;
        const json::object& record = stored->get_object();
        clock.set_time(int_or(record, "time", 0));
        weather.resume(record, now);
    });
}

void WorldFile::keep(const WorldClock& clock, const Weather& weather, Tick now) {
    // Set here and not in `update`, so a direct call of `keep` puts off the next regular one too.
    next_ = now + EVERY;
    json::object record = weather.to_record(now);
    record["time"] = clock.time();
    files_.write(path_, write_json(record), FOR_THE_SERVER);
}

void WorldFile::update(const WorldClock& clock, const Weather& weather, Tick now) {
    if (now >= next_) keep(clock, weather, now);
}

} // namespace qm
