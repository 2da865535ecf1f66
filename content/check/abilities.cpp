#include <algorithm>

#include "check/world.h"
#include "rules/skilltree_catalog.h"

namespace check {
namespace {

constexpr std::string_view CLASSES[] = {"Warrior", "Mage", "Cleric", "Thief", "Archer", "Beast Master"};

std::string effect_of(const qm::AbilitySpec& ability) {
    std::string file = output::small_letters(ability.base_name);
    std::replace(file.begin(), file.end(), ' ', '_');
    return "effects/" + file + ".png";
}

// The words of a description are carried out. Here they are held against what the other lines of the ability promise.
void check_wording(const qm::AbilitySpec& ability, Report& report) {
    const qm::AbilityWording& does = ability.wording;
    const bool hurts = ability.base_damage_value > 0 || does.rolls.any();
    if (hurts && ability.base_heal_raw.empty() && does.mentions_heal)
        report.add("the ability ", ability.name, " shall hurt, but its words heal");
    if (hurts && does.barrier_gain.any()) report.add("the ability ", ability.name, " shall hurt, but gives barriers");
    if (!does.statuses.empty() && !does.cleansed.empty())
        report.add("the ability ", ability.name, " gives statuses and takes them away at once");
    struct Range {
        std::string_view written, meant;
    };
    constexpr Range RANGES[] = {{"self", "self"},
                                {"1 ally", "ally"},
                                {"all allies", "all_allies"},
                                {"1 enemy", "enemy"},
                                {"all enemies", "all_enemies"}};
    for (const Range& range : RANGES)
        if (ability.range_text == range.written && ability.target_group != range.meant)
            report.add("the ability ", ability.name, " reaches ", ability.target_group, ", but says ", range.written);
}

} // namespace

void check_abilities(const World& world, Report& report) {
    const std::string* text = world.data().find("skills.txt");
    if (!text) return report.add("there is no skills.txt");
    const qm::SkilltreeCatalog catalog = qm::parse_skilltree_workup_text(*text);
    if (catalog.statuses.empty()) report.add("skills.txt describes no status");

    for (const std::string_view name : CLASSES) {
        std::set<std::string> sections, open; // those where a beginner can spend his first point
        int count = 0;
        for (const qm::AbilitySpec& ability : catalog.abilities) {
            if (ability.tree_owner != name) continue;
            ++count;
            if (ability.section_type == "line") sections.insert(ability.section);
            if (ability.requirements == "1 SP") open.insert(ability.section);
        }
        if (count < 20) report.add("the ", name, " has only ", count, " abilities, too few to choose from");
        for (const std::string& section : sections)
            if (!open.contains(section)) report.add("nobody can begin the ", section, " of the ", name);
    }
    std::set<std::string> names;
    for (const qm::AbilitySpec& ability : catalog.abilities) {
        if (!names.insert(ability.base_name).second) report.add("two abilities are called ", ability.base_name);
        if (!ability.passive && !world.has(effect_of(ability)))
            report.add("the ability ", ability.name, " has no effect to show, ", effect_of(ability));
        check_wording(ability, report);
    }
    // A name within another's would make both of them requirements.
    for (const std::string& one : names)
        for (const std::string& other : names)
            if (one != other && other.find(one) != other.npos)
                report.add("the name of the ability ", one, " is part of ", other);
}

} // namespace check
