#pragma once

#include <cstdint>
#include <deque>

#include "characters/player_change.h"

namespace qm {

// The changes that were sent to a player and that none of his reports has known of yet. A client reports gold and bag
// whole, so a report that crosses a change on the line would undo it.
class UnconfirmedChanges {
public:
    // Gives the change its number.
    const PlayerChange& add(PlayerChange change);
    // Does to the fields of a report what its sender has been told since: all after its "changes_seen". A report
    // without that key stays as it is.
    void catch_up(json::object& report);

private:
    // Somebody who only watches his sales confirms nothing. No report is older than so many changes.
    static constexpr std::size_t MOST = 1'000;

    std::deque<PlayerChange> changes_; // the oldest first
    std::int64_t last_ = 0;
};

} // namespace qm
