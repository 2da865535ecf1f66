/*
 * Steps the world's time of day and numbers each step for its packet.
 */
#include "server/realm/world_clock.h"

#include "base/numbers.h"

namespace qm {
namespace {

constexpr std::int64_t DAY = 86'400;
constexpr std::int64_t SECONDS_PER_TICK = 48;

} // namespace

bool WorldClock::update(Tick now) {
    if (now < next_) return false;
    next_ += TICK;
    // After a stall the schedule starts afresh from now, so missed steps don't follow in a burst.
    if (next_ <= now) next_ = now + TICK;
    time_ = (time_ + SECONDS_PER_TICK) % DAY;
    ++seq_;
    return true;
}

void WorldClock::set_time(std::int64_t seconds) { time_ = floor_mod(seconds, DAY); }

// Night lasts from second 71,713 over midnight to second 21,599.
bool WorldClock::is_night() const { return time_ < DAY / 4 || time_ * 100 > DAY * 83; }

json::object WorldClock::packet(Moment now) const {
    return {{"type", "world_time_update"}, {"time", time_}, {"seq", seq_}, {"server_ts", now.seconds()}};
}

} // namespace qm
