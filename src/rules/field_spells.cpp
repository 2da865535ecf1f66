/*
 * Decides whether a spell may be used outside a fight, and words the reason when it may not.
 * fault_in_field_cast first asks fault_in_field_spell, which looks the spell up and puts it to
 * spell_ok_outside; only then does it weigh the mana. Nothing here casts the spell or changes the
 * caster.
 */
#include "rules/field_spells.h"

#include <algorithm>

#include "base/text.h"
#include "rules/workup_ability.h"

namespace qm {
namespace {

// "Drains an enemy to heal yourself" mentions healing too, and its target on the map would be a friend.
bool harms(const AbilitySpec& spec) {
    const AbilityWording& wording = spec.wording;
    if (wording.damage.base > 0 || wording.rolls.any()) return true;
    // A status alone proves no harm, as a friend may be given one too, so the target has to be an
    // enemy.
    return contains(spec.target_group, "enem") && (!wording.statuses.empty() || wording.barrier_break.any());
}

// Every fight begins with the barriers that defence gives, so those gained before it would only cost mana.
bool only_gives_barriers(const AbilitySpec& spec) {
    const AbilityWording& wording = spec.wording;
    return wording.barrier_gain.any() && spec.base_heal_value <= 0 && !wording.mentions_heal &&
           wording.cleansed.empty() && wording.statuses.empty();
}

} // namespace

bool spell_ok_outside(const Ability& spell) {
    if (const auto* learned = dynamic_cast<const WorkupAbility*>(&spell)) {
        const AbilitySpec& spec = learned->spec();
        // Has to come before the search for words, or a draining spell that mentions "heal" would
        // pass.
        if (harms(spec) || only_gives_barriers(spec)) return false;
        if (spec.base_heal_value > 0 || contains_any(lower(spec.description), {"heal", "cleanse", "cure", "barrier",
                                                                               "shield", "restore", "revive"})) {
            return true;
        }
    }
    // Reached by spells that weren't learned through a workup, and by learned ones without such
    // words.
    const std::string name = normalize_name(spell.name());
    return name == "heal" || name == "greaterheal" || name == "cleanse" || name == "clense";
}

bool is_for_all(const Ability& spell) { return spell.facts().target_group == "all_allies"; }

AbilityPtr known_spell(const Actor& caster, std::string_view name) {
    const auto spell = std::find_if(caster.magic.begin(), caster.magic.end(),
                                    [name](const AbilityPtr& one) { return one->name() == name; });
    return spell == caster.magic.end() ? nullptr : *spell;
}

std::string fault_in_field_spell(const Actor& caster, std::string_view name) {
    const AbilityPtr spell = known_spell(caster, name);
    if (!spell) return caster.name + " tried to cast an invalid spell.";
    return spell_ok_outside(*spell) ? "" : "That spell can't be used outside combat.";
}

std::string fault_in_field_cast(const Actor& caster, std::string_view name) {
    if (std::string fault = fault_in_field_spell(caster, name); !fault.empty()) return fault;
    // The spell can't be nullptr here, since the line above has already returned for an unknown
    // name. Mana equal to the cost is enough.
    return caster.mp < known_spell(caster, name)->facts().cost ? caster.name + " doesn't have enough MP!" : "";
}

} // namespace qm
