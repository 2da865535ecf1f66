// The character's snapshot: the JSON object in which he travels between programs and rests in the server's records.
// Its format is the table in character_keys.cpp.
#pragma once

#include "base/json.h"
#include "characters/player.h"

namespace qm {

json::object to_dict(const Player& player);

// A new character. What is missing or unreadable takes its default; an inventory entry that nobody here knows is kept
// and written back as it came.
Player player_from_dict(const json::object& snapshot);

// Changes what the data of a "player_update" name, and never who the character is. A bad value leaves its field as it
// was. Position and map are left to the caller, who knows whether they are news.
void apply_player_update(Player& player, const json::object& data);

// Changes what somebody has changed in a character's own snapshot (`fields_after`). Like a stored one it is read
// word for word: what nobody here knows stays as it came.
void apply_changed_fields(Player& player, const json::object& fields);

} // namespace qm
