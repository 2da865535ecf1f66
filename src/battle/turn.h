#pragma once

#include <string>

#include "base/clock.h"

namespace qm {

// The turn that the server named last.
struct Turn {
    std::string actor_id;
    Tick began;
    bool spent = true; // its last report has come: everybody waits for the next name
};

} // namespace qm
