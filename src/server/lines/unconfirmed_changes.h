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
    // A report knew of the change with this number, and of all before it.
    void confirm(std::int64_t n);

    // Whether these changes can be done to what the player owns by this report. They can't when he has meanwhile worn,
    // sold, used up or spent what one of them takes. The record has them already.
    bool fit(const json::object& report, const json::object& record) const;
    // Does the changes to the fields of the report. False when one of them has replaced all that the player owns by it.
    bool catch_up(json::object& report);

private:
    // Somebody who only watches his sales confirms nothing. No report is older than so many changes.
    static constexpr std::size_t MOST = 100;

    bool replace_belongings() const;

    std::deque<PlayerChange> changes_; // the oldest first
    std::int64_t last_ = 0;
    // What the player owns by his own account, while he hasn't heard yet that all of it was replaced. The stats in his
    // reports have the bonus of that gear.
    json::object claimed_;
};

} // namespace qm
