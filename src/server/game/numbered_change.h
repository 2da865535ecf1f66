// The one way in which the server changes, outside a fight, anything of a character that his client also reports: gold,
// bag, stats, level, hit points, statuses, colours. Only his place is not among it.
#pragma once

#include "characters/player_change.h"

namespace qm {

class GameServer;
class PlayerRecord;

enum class Onlookers {
    told,          // what shows of it, such as hit points, statuses and level, goes to all others
    told_by_caller // who sends a "player_update" of his own afterwards
};

// Changes the record, which is then saved by itself, and sends a player who is online the "player_change". Reports of
// his that are on their way can't undo it. Call it before sending whatever else tells of the deed.
void apply_change(GameServer& server, PlayerRecord& player, PlayerChange change, Onlookers onlookers = Onlookers::told);

// Does to a player's report the changes that it didn't know of. He may have worn, used up or spent by then what is
// sold or paid: no report brings that back. Then his gold, bag and gear stay those of the record, he gets them at once,
// and so it goes with all that he reports before he knows. Returns whether the report's gold, bag and gear count.
bool catch_up(GameServer& server, PlayerRecord& player, json::object& report);

} // namespace qm
