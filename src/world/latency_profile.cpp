#include "world/latency_profile.h"

#include <algorithm>

#include "base/settings.h"

namespace qm {

LatencyProfile::LatencyProfile()
    : automatic_(flag_setting("QM_AUTO_HIGH_LATENCY_MODE", true)),
      bad_round_trip_(real_setting("QM_AUTO_HIGH_LATENCY_RTT_MS", 220, 0)),
      bad_jitter_(real_setting("QM_AUTO_HIGH_LATENCY_JITTER_MS", 70, 0)) {}

void LatencyProfile::update(const Latency& latency, bool forced) {
    const double trip = latency.round_trip(), jitter = latency.jitter();
    const bool bad = forced || (automatic_ && (trip >= bad_round_trip_ || jitter >= bad_jitter_));
    const double wanted = (bad ? 88 : 48) + latency.one_way() * 0.45 + jitter * 1.15;
    delay_ = Milliseconds(std::clamp(wanted, 35.0, bad ? 420.0 : 280.0));
}

} // namespace qm
