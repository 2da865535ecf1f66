// What a report means where it leaves its numbers out. Our own leaders leave out none; other clients may.
#pragma once

#include <cstdint>
#include <vector>

#include "battle/report.h"
#include "model/actor.h"

namespace qm {

// Above 0 it harms. Words count only without the target's new hit points: somebody may be called Healer.
std::int64_t amount_meant(const Report& report, const Actor* actor, const Actor& target);
// For a report without the target's counters.
std::vector<AppliedStatus> statuses_meant(const Report& report);

} // namespace qm
