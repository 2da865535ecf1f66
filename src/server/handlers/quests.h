// Taking quests, counting kills for them, and turning them in.
#pragma once

#include "model/tally.h"
#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Request;

void handle_quest_list(const Request& request);
void handle_quest_accept(const Request& request);
void handle_quest_turnin(const Request& request);

// After a victory, for one member of the party: counts the slain, by their names, and tells him how his quests stand.
void credit_kills(GameServer& server, PlayerRecord& member, const Tally& kills, Moment now);

} // namespace qm
