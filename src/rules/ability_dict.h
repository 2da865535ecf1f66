// Abilities as they travel and rest: JSON objects that may hold no more than a name. The catalogue's ability of that
// name wins, then the fixed one, then a plain skill or spell is made from what the object says.
#pragma once

#include "base/json.h"
#include "model/ability.h"

namespace qm {

// Neither throws, and neither returns nullptr.
AbilityPtr spell_from_dict(const json::object& data);
AbilityPtr skill_from_dict(const json::object& data);

} // namespace qm
