// Who hears what of a character. His party hears most, and himself; everybody else only what can be seen of him, as the
// table of the character's keys says. It travels as a "player_update".
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json.h"

namespace qm {

class GameServer;
class PlayerRecord;

// The server has changed these fields. `himself` says whether the player hears of it this way.
void tell_of(GameServer& server, const PlayerRecord& player, const json::object& fields, bool himself = true);

// The record has taken in what the player's client has reported. All get the values that the record has now, and never
// the player's own claims. By `seq` his client knows the echo of its report.
void tell_of_report(GameServer& server, PlayerRecord& player, const json::object& reported,
                    std::optional<std::int64_t> seq);

// Makes somebody who has just joined a party and its other members known to each other: until now they have heard what
// strangers hear. He pays for what they hear of him, and whoever has invited him for what he hears of them.
void make_known_to_party(GameServer& server, const PlayerRecord& newcomer, const PlayerRecord& inviter);

} // namespace qm
