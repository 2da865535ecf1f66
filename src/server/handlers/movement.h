#pragma once

namespace qm {

class GameServer;
class PlayerRecord;
struct Request;

// "move": one step of the sender, and of those who follow him.
void handle_move(const Request& request);

// Puts a follower from another map onto his leader's tile, in an epoch above both of theirs.
void fetch_follower(GameServer& server, PlayerRecord& follower, const PlayerRecord& leader);

} // namespace qm
