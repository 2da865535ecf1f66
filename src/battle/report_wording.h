// What a report means where it leaves its numbers out. Our own leaders leave out none; other clients may.
#pragma once

#include <cstdint>
#include <vector>

#include "battle/report.h"
#include "model/actor.h"

namespace qm {

// Positive is damage, negative is healing. The report's words count only when it lacks the target's new hit points:
// somebody may be called Healer.
std::int64_t amount_meant(const Report& report, const Actor* actor, const Actor& target);
// The statuses that a report without the target's counters puts on him.
std::vector<AppliedStatus> statuses_meant(const Report& report);

} // namespace qm
