#pragma once

#include "base/clock.h"
#include "net/picture/latency.h"

namespace qm {

// What the line to the server means for how others are shown walking. From when on it counts as bad is a setting.
class LatencyProfile {
public:
    LatencyProfile();

    // `forced` is the player's option for bad lines.
    void update(const Latency& latency, bool forced);

    // How long after it was heard a first step is shown. The steps behind it may then be late by as much, and the
    // figure still walks without a stop.
    Milliseconds delay() const { return delay_; }

private:
    bool automatic_;
    double bad_round_trip_, bad_jitter_;
    Milliseconds delay_{48};
};

} // namespace qm
