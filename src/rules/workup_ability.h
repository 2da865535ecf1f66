#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "model/ability.h"
#include "rules/skilltree_catalog.h"

namespace qm {

// An ability that a player learned in a skill tree. What it does was read from the words of its catalogue entry, so a
// new ability is a new paragraph in skills.txt. The rank is shown and stored; no amount depends on it.
class WorkupAbility : public Ability {
public:
    explicit WorkupAbility(std::shared_ptr<const AbilitySpec> spec, std::int64_t rank = 1);

    const AbilitySpec& spec() const { return *spec_; }
    std::int64_t rank() const { return rank_; }

    // Without a target, the user is his own target.
    ActionResult use(Actor& user, Actor* target, Random& random) const override;
    json::object to_dict() const override;

private:
    std::shared_ptr<const AbilitySpec> spec_;
    std::int64_t rank_;
};

// The ability of that name in the game's own catalogue, or nullptr. A section or kind that is given must fit.
AbilityPtr create_workup_ability(std::string_view name, std::int64_t rank = 1, std::string_view section = {},
                                 std::string_view kind = {});

} // namespace qm
