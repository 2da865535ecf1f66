#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <optional>

#include "base/clock.h"
#include "base/json.h"

namespace qm {

// How long the way to the server and back takes, and how much that varies. Pings tell it, and the answers to steps.
class Latency {
public:
    struct Pace {
        std::chrono::milliseconds ping_interval{2'500};
        std::chrono::milliseconds pong_timeout{16'000};
    };

    Latency() = default;
    explicit Latency(Pace pace) : pace_(pace) {}

    // In milliseconds; 0 until something was measured.
    double round_trip() const { return round_trip_; }
    double jitter() const { return jitter_; }
    double one_way() const { return round_trip_ / 2; }

    void add_sample(double milliseconds);

    // Pings are answered from the login on. Forgets what was measured before.
    void start(Tick now);
    void stop() { running_ = false; }
    // The packet to send now, if it is time for one. When the answers stay away, the line counts as bad.
    std::optional<json::object> next_ping(Tick now, WallTime wall);
    void read_pong(const json::object& packet, Tick now, WallTime wall);

private:
    void suspect(Tick now);

    Pace pace_;
    double round_trip_ = 0, jitter_ = 0;
    bool running_ = false;
    std::int64_t seq_ = 0;
    std::map<std::int64_t, Tick> sent_;
    Tick next_ping_, last_pong_, last_warning_;
};

} // namespace qm
