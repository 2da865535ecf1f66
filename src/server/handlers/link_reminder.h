#pragma once

#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;

// At login, to whoever has asked for his link code and not used it: twice a day at most, until he is linked or says no.
void remind_of_link(GameServer& server, PlayerRecord& player, Moment now);

} // namespace qm
