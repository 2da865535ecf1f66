// A fight is won: what everybody gets. Experience, gold and loot are added by each member's own client, see
// realm/winnings.h; kills and quests are counted here.
#pragma once

#include "server/common/moment.h"

namespace qm {

class Fight;
class GameServer;
struct Request;

void handle_battle_victory(const Request& request);

// Pays everybody his share for the enemies who have fallen, and opens the recaps.
void win_fight(GameServer& server, Fight& fight, Moment now);

} // namespace qm
