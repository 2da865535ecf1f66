#pragma once

#include "server/common/shared_budget.h"

namespace qm {

// What one player can do to many others, or cost the server, and how often. Whoever has spent his is told to wait, and
// nobody else notices. Honest players leave half of each that makes anybody wait, which tests see to.
struct Budgets {
    //                  each player, his address, what needs nothing of the latter
    SharedBudget talk{{20, 500ms}, {120, 100ms}, 10s}; // lines that others read
    SharedBudget requests{{10, 5s}, {300, 1s}, 10s};   // to be his friend, or to join his party
    SharedBudget banners{{5, 12s}, {30, 12s}};         // golden letters on all screens
    SharedBudget logins{{10, 20s}, {60, 2s}, 20s};     // all others are told of each
    SharedBudget bosses{{1, 1h}, {3, 20min}};          // victories that take one from all others
    SharedBudget registrations{{}, {60, 2min}};        // of people who are nobody yet
    // Lists that tell who is behind a door. They come later when these are spent, and are never refused.
    SharedBudget brief_lists{{10, 100ms}, {60, 100ms}, 3s};

    // By account.
    Budget scoldings{1, 5s};   // for talking too fast: one for each flood, not one for each line
    Budget level_ups{10, 30s}; // that all others see

    // By address.
    Budget form_lists{80, 100ms}; // such brief ones for those at the login form
    Budget form_looks{30, 2s};    // and how all look
    Budget versions{100, 100ms};  // questions for the newest client
    Budget bad_lines{30, 10s};    // that are written down
    Budget comings{30, 2s};       // that are written down one by one, with what follows
    Budget ban_notices{1, 10min}; // that the community hears of: the client of a banned player knocks all the time

    // By the account that is meant, and the address or the login key of whoever means it.
    Budget guesses{10, 1min}; // of its password; the right one doesn't count
};

} // namespace qm
