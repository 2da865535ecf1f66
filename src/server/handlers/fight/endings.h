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

// For somebody who leaves the game or his party, or gives up its lead, before that is done. A follower goes alone.
// Without its leader nobody works the fight out, so it ends for all, and is won when no enemy stands. Nothing happens
// when he is in none.
void leave_fight(GameServer& server, const std::string& player, Moment now);

// Nobody waits for an absent leader. In company a recap closes by itself, and a victory that its leader doesn't tell is
// one all the same. Once a second.
void watch_endings(GameServer& server, Moment now);

// Ends it without a word to anybody. The fight is gone afterwards.
void close_fight(GameServer& server, Fight& fight, Moment now);

} // namespace qm
