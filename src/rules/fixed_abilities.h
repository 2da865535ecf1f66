// The abilities with an effect of their own, which the catalogue's wording can't express. Monsters use them.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "model/ability.h"

namespace qm {

// What Shadow Step gives, for whoever shows it on somebody else's screen.
inline constexpr std::int64_t SHADOW_STEP_TURNS = 3;
inline constexpr std::int64_t SHADOW_STEP_SPD = 3;
inline constexpr std::int64_t SHADOW_STEP_LCK = 3;

// All of them, in the order of their table.
const std::vector<AbilityPtr>& fixed_abilities();

// The fixed skill or spell of exactly this name, as in "Ice Shard"; nullptr when there is none of that kind. Stored
// spells carry a price and a strength of their own.
AbilityPtr make_fixed_skill(std::string_view name);
AbilityPtr make_fixed_spell(std::string_view name, std::optional<std::int64_t> cost = {},
                            std::optional<std::int64_t> damage = {});
// The fixed skill or spell of this name.
AbilityPtr make_fixed_ability(std::string_view name);

// What a monster's list means by a name: in any letter case, with blanks around it, "iceshard" as well as "ice shard".
// Only what monsters fight with; nullptr for everything else.
AbilityPtr monster_ability(std::string_view name);

} // namespace qm
