// What the server tells of a character: to each only what concerns him, as the table of the character's keys says.
#pragma once

#include <string>
#include <string_view>

#include "characters/character_keys.h"
#include "server/realm/staff.h"
#include "server/store/player_record.h"

namespace qm {

// The whole record for its owner, with his staff identity set over whatever it says of itself.
json::object with_staff_identity(const PlayerRecord& record, const Staff& staff);

// What everybody may see of a character. Both texts are kept until the record changes, since every open login form asks
// for all of them.
std::string joined_line(const PlayerRecord& record, const Staff& staff);  // the whole line of "player_joined"
std::string listed_entry(const PlayerRecord& record, const Staff& staff); // one member of "player_list", as JSON text
// A member of "player_list" with name, class, level and place alone.
std::string brief_entry(const PlayerRecord& record);

// Of these fields, those that such a listener hears of.
json::object heard_fields(const json::object& fields, HeardBy listener);

} // namespace qm
