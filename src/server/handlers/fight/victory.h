// A fight is won: what everybody gets. Experience, gold and loot are added by each member's own client, see
// realm/winnings.h; kills and quests are counted here.
#pragma once

namespace qm {

struct Request;

void handle_battle_victory(const Request& request);

} // namespace qm
