#pragma once

#include "figures/walker.h"
#include "net/latency.h"

namespace qm {

// How the line to the server is, as far as it concerns how others are shown walking. Both limits come from settings.
class LatencyProfile {
public:
    LatencyProfile();

    // `forced` is the player's option for bad lines.
    void update(const Latency& latency, bool forced);

    bool bad_line() const { return bad_; }
    // How long after it was heard a first step is shown. The steps behind it may then be late by as much, and the
    // figure still walks without a stop.
    Milliseconds delay() const { return delay_; }

private:
    bool automatic_;
    double bad_round_trip_, bad_jitter_;
    bool bad_ = false;
    Milliseconds delay_{48};
};

} // namespace qm
