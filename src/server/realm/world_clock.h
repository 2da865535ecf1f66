#pragma once

#include <cstdint>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// The hour in the world: a day of half an hour, the same for everybody. The very first one begins at midnight.
class WorldClock {
public:
    explicit WorldClock(Tick now) : next_(now + TICK) {}

    // Moves the clock on once a second, and then returns true: the others should hear of it. A late tick moves it no
    // further than any other.
    bool update(Tick now);
    json::object packet(Moment now) const;
    std::int64_t time() const { return time_; }
    // Any number of seconds will do: whole days are taken off.
    void set_time(std::int64_t seconds);
    // When the people of the world are at home: before six, and from five minutes to eight in the evening.
    bool is_night() const;

private:
    static constexpr auto TICK = std::chrono::seconds(1);

    Tick next_;
    std::int64_t time_ = 0; // world seconds since midnight
    std::int64_t seq_ = 0;
};

} // namespace qm
