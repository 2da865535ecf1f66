#pragma once

#include "server/common/budget.h"

namespace qm {

// What one player can do to many others, or cost the server, and how often. Honest players never come near it. Whoever
// has spent his is told to wait, and nobody else notices.
struct Budgets {
    // By account.
    Budget talk{20, 500ms};     // lines that others read, also when somebody pastes a whole page one by one
    Budget requests{10, 5s};    // to be his friend, or to join his party
    Budget scoldings{1, 5s};    // for talking too fast: one for each flood, not one for each line
    Budget banners{5, 12s};     // golden letters on all screens
    Budget logins{10, 20s};     // all others are told of each
    Budget seldom_talk{1, 10s}; // lines so rare that the address doesn't count
    Budget level_ups{10, 30s};  // that all others see

    // By address, which may be that of a whole school. Many accounts of one person get little more than one. Whoever
    // logs in or talks only now and then needs nothing of these, so that nobody is shut out by his neighbours.
    Budget logins_from{60, 2s};
    Budget talk_from{60, 200ms};
    Budget requests_from{30, 2s};
    Budget banners_from{30, 12s};
    Budget registrations{30, 2min};
    Budget form_lists{80, 50ms};  // of the players, for those at the login form
    Budget versions{100, 100ms};  // questions for the newest client
    Budget bad_lines{30, 10s};    // that are written down
    Budget comings{30, 2s};       // that are written down one by one, with what follows
    Budget ban_notices{1, 10min}; // that the community hears of: the client of a banned player knocks all the time

    // By address and the account that is meant.
    Budget guesses{5, 1min};      // of its password; the right one doesn't count
    Budget guesses_aside{1, 10s}; // of who seems to be its owner, when a neighbour has spent those

    // By account and boss, and by address and boss: victories that take him from all others.
    Budget bosses{1, 1h};
    Budget bosses_from{3, 20min};
};

} // namespace qm
