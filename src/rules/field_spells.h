// Spells outside a fight. The client casts them on its own character and the server on others, by the same rules.
#pragma once

#include <string>
#include <string_view>

#include "model/actor.h"

namespace qm {

// Whether a spell may be cast outside a fight: those that heal or cure, and hurt nobody.
bool spell_ok_outside(const Ability& spell);

// Whether a spell is for the caster's whole party, so that there is nobody to choose.
bool is_for_all(const Ability& spell);

// The caster's spell of this name; nullptr when he knows none.
AbilityPtr known_spell(const Actor& caster, std::string_view name);

inline constexpr std::string_view NOT_IN_COMBAT = "You can't cast while in combat.";
// Why this spell is none that he can cast outside a fight, in words for him; empty when it is.
std::string fault_in_field_spell(const Actor& caster, std::string_view name);
// Why he can't cast this spell outside a fight right now, when he also needs the mana; empty when he can.
std::string fault_in_field_cast(const Actor& caster, std::string_view name);

} // namespace qm
