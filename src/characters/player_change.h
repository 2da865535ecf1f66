#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "base/json.h"
#include "model/tally.h"

namespace qm {

// What the server did to a character, as a delta: it can be done once more to another copy of him, the one on his
// player's screen and the one in a report that left before the news came. A new total could not do that, for it would
// wipe out what the player has done meanwhile.
struct PlayerChange {
    struct Items {
        json::object item;
        std::int64_t quantity = 0; // below 0: taken away
    };

    // Gold, stats and items are differences. None of them leads below 0.
    std::int64_t gold = 0;
    Tally stats;
    std::vector<Items> items;
    // Fields of the snapshot that are replaced. The maxima stand here without what gear adds to them: each copy of the
    // character adds that by its own stats. Where gear is among the fields, the stats follow it.
    json::object set;

    // The number of the change, which counts from 1 at each login. Whoever sends the change gives it.
    std::int64_t n = 0;
};

// The packet "player_change".
json::object to_packet(const PlayerChange& change);
PlayerChange read_player_change(const json::object& packet);

// A bag may be long, and mostly one stack of it is different. So a report may tell "items" as that packet does, in
// place of the whole "inventory": what came since the last report, and what went. Null when more than that has changed,
// such as the order.
json::value items_between(const json::array& before, const json::array& after);
PlayerChange told_items(const json::object& report);

// The fields that the change touches, as they are after it. `snapshot` may be a part of one: a difference to something
// that it doesn't hold is left out.
json::object fields_after(const PlayerChange& change, const json::object& snapshot);
// Does the changes, the oldest first, to those of their fields that the snapshot has.
void change_snapshot(json::object& snapshot, const std::deque<PlayerChange>& changes);

// Gold, bag and gear belong together: each can turn into the others. So somebody gets all of them anew, or none.
PlayerChange all_belongings_of(const json::object& record);
bool replaces_belongings(const PlayerChange& change);
// Whether somebody always has what the changes take, as far as the snapshot tells. None of them replaces his
// belongings.
bool has_what_they_take(const json::object& snapshot, const std::deque<PlayerChange>& changes);

} // namespace qm
