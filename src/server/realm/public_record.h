// What others may know of a player: his record with his staff identity and without the code that links his account.
// The texts are kept until the record changes, since every open login form asks for all of them ten times a second.
#pragma once

#include <string>
#include <string_view>

#include "server/realm/staff.h"
#include "server/store/player_record.h"

namespace qm {

// Set over whatever the record says of itself.
json::object with_staff_identity(const PlayerRecord& record, const Staff& staff);

// The whole line of "player_joined".
std::string joined_line(const PlayerRecord& record, const Staff& staff);

// One member of "player_list", as JSON text: without the belongings that only his friends and enemies in play need.
std::string listed_entry(const PlayerRecord& record, const Staff& staff);
// The same with name, class, level and place alone.
std::string brief_entry(const PlayerRecord& record);

} // namespace qm
