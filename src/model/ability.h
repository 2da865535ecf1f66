#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/random.h"
#include "model/action_result.h"

namespace qm {

class Actor;

enum class AbilityKind { skill, spell };

// What everybody may know of an ability. `damage` and `anim` are what the record says; what happens is up to `use`.
struct AbilityFacts {
    std::string name;
    AbilityKind kind = AbilityKind::skill;
    std::int64_t cost = 0; // mana for one use
    std::string description;
    bool passive = false;
    std::string target_group = "enemy";
    std::int64_t damage = 0;
    std::string anim;           // empty: the name
    std::int64_t cast_time = 0; // turns that it charges in a fight
};

// A skill that is used or a spell that is cast. Using it changes the actors and never the ability, so copies of an
// actor share their abilities.
class Ability {
public:
    explicit Ability(AbilityFacts facts) : facts_(std::move(facts)) {}
    virtual ~Ability() = default;

    const AbilityFacts& facts() const { return facts_; }
    const std::string& name() const { return facts_.name; }
    bool is_spell() const { return facts_.kind == AbilityKind::spell; }

    virtual ActionResult use(Actor& user, Actor* target, Random& random) const = 0;
    // The form in which abilities travel and rest; `spell_from_dict` and `skill_from_dict` (rules) read it back.
    virtual json::object to_dict() const;

private:
    AbilityFacts facts_;
};

using AbilityPtr = std::shared_ptr<const Ability>;

} // namespace qm
