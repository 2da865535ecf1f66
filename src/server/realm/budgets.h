#pragma once

#include "server/common/budget.h"

namespace qm {

// What one player can do to many others, or cost the server, and how often. Honest players never come near it. Whoever
// has spent his is told to wait, and nobody else notices.
struct Budgets {
    // By account.
    Budget talk{10, 500ms};  // lines that others read
    Budget requests{10, 5s}; // to be his friend, or to join his party
    Budget scoldings{1, 5s}; // for talking too fast: one for each flood, not one for each line
    Budget banners{1, 1min}; // golden letters on all screens
};

} // namespace qm
