// How a fight ends, for everybody or for one. Whoever comes out of one is saved, and so stands up if he had fallen.
#pragma once

#include <string>

#include "server/common/moment.h"

namespace qm {

class Fight;
class GameServer;
struct Request;

void handle_victory_dismiss(const Request& request);
void handle_battle_end(const Request& request);
void handle_battle_flee(const Request& request);
void handle_battle_leave(const Request& request);

// Takes somebody out of his fight before he leaves the game or his party, or gives up its lead. A follower goes alone.
// Without its leader nobody works the fight out, so it ends for all, and is won when no enemy stands. Nothing happens
// to who is in no fight.
void leave_fight(GameServer& server, const std::string& player, Moment now);

// Once a second: ends what waits for an absent leader. In company a recap closes by itself, and a victory that the
// leader doesn't tell is one all the same.
void watch_endings(GameServer& server, Moment now);

// Ends a fight without a word to anybody. It is gone afterwards.
void close_fight(GameServer& server, Fight& fight, Moment now);

} // namespace qm
