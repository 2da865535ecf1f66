#include "rules/ability_dict.h"

#include "base/log.h"
#include "base/text.h"
#include "rules/fixed_abilities.h"
#include "rules/plain_ability.h"
#include "rules/workup_ability.h"

namespace qm {
namespace {

std::string trimmed(const json::object& data, std::string_view key) {
    return std::string(trim(text_or(data, key, "")));
}

std::optional<std::int64_t> number(const json::object& data, std::string_view key) {
    const json::value* value = find(data, key);
    return value ? as_int(*value) : std::nullopt;
}

// The record may say in which section the ability stands; then it is looked for nowhere else.
AbilityPtr from_catalogue(const json::object& data, std::initializer_list<std::string_view> kinds) {
    const std::string name = trimmed(data, "name");
    if (name.empty()) return nullptr;
    std::string section = trimmed(data, "section");
    if (section.empty()) {
        const std::string id = trimmed(data, "spec_id");
        if (contains(id, ":")) section = trim(std::string_view(id).substr(0, id.find(':')));
    }
    const std::int64_t rank = int_or(data, "rank", 1);
    for (const std::string& candidate : {name, trimmed(data, "base_name")}) {
        for (const std::string_view kind : kinds) {
            if (AbilityPtr ability = create_workup_ability(candidate, rank, section, kind)) return ability;
        }
    }
    return nullptr;
}

} // namespace

AbilityPtr spell_from_dict(const json::object& data) {
    if (AbilityPtr ability = from_catalogue(data, {"spell", ""})) return ability;
    const std::string name = text_or(data, "name", "");
    const auto cost = number(data, "cost"), damage = number(data, "damage");
    if (AbilityPtr spell = make_fixed_spell(name, cost, damage)) {
        log_line("[ABIL][REHYDRATE][SPELL] {} -> {} (cost={}, dmg={})", name, replace_all(name, " ", ""),
                 spell->facts().cost, spell->facts().damage);
        return spell;
    }
    log_line("[ABIL][REHYDRATE][SPELL][FALLBACK] {} -> Spell (cost={}, dmg={})", name, cost.value_or(0),
             damage.value_or(0));
    return std::make_shared<const PlainAbility>(AbilityFacts{.name = name.empty() ? "Spell" : name,
                                                             .kind = AbilityKind::spell,
                                                             .cost = cost.value_or(0),
                                                             .target_group = damage.value_or(0) < 0 ? "ally" : "enemy",
                                                             .damage = damage.value_or(0)});
}

AbilityPtr skill_from_dict(const json::object& data) {
    const std::string name = text_or(data, "name", "");
    if (name.empty()) return std::make_shared<const PlainAbility>(AbilityFacts{.name = "Unknown Skill"});
    if (AbilityPtr ability = from_catalogue(data, {"skill", "passive", ""})) return ability;
    if (AbilityPtr skill = make_fixed_skill(name)) return skill;
    return std::make_shared<const PlainAbility>(AbilityFacts{.name = name,
                                                             .cost = int_or(data, "cost", 0),
                                                             .description = text_or(data, "description", ""),
                                                             .passive = text_or(data, "skill_type", "") == "passive",
                                                             .target_group = text_or(data, "target_group", "enemy")});
}

} // namespace qm
