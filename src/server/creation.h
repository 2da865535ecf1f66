// What a new character may look like, and how stored ones are brought back into line.
#pragma once

#include <string>
#include <string_view>

#include "base/json.h"

namespace qm {

inline constexpr Rgb CREATION_HAIR_COLOR{72, 52, 40};

// The class as it is stored; empty for an empty text.
std::string canonical_job_class(std::string_view text);
// Offered at creation; the others are reached in the game.
bool job_class_offered(std::string_view canonical);

json::object starter_shirt();
json::object starter_trousers();
// Both items as they are today, where a record has them in an older form. Says whether anything changed.
bool repair_starter_outfit(json::object& record);
// Points the record at the sheet of its class, unless the player has one of his own.
bool apply_class_sprite(json::object& record);

} // namespace qm
