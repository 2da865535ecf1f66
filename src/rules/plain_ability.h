// Abilities of which nothing is known but their record, and the healing that all spells share.
#pragma once

#include <cstdint>

#include "model/ability.h"
#include "model/actor.h"

namespace qm {

// A spell deals its damage and a third of the caster's INT, or heals when its damage is negative. A skill only says
// that it was used.
class PlainAbility : public Ability {
public:
    using Ability::Ability;
    ActionResult use(Actor& user, Actor* target, Random& random) const override;
};

// Heals up to the target's maximum, which is never below what its level and class give. Who has that much already gets
// the whole amount on top. Returns the hit points restored.
std::int64_t heal_by_spell(Actor& target, std::int64_t amount);

} // namespace qm
