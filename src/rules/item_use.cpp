/*
 * Turns an item's type into a line of text for the player, with the amount taken from its effect
 * or the cures from its bonus. A material is checked against the tools of all professions; a type
 * without a line of its own gives an empty text.
 */
#include "rules/item_use.h"

#include <fmt/format.h>

#include "base/text.h"
#include "rules/gathering.h"
#include "rules/professions.h"

namespace qm {
namespace {

std::string use_of_material(const Item& item) {
    std::vector<std::string> professions;
    for (const std::string_view skill : SKILLS) {
        // Each of SKILLS has a row in PRACTICES, so practice_of finds one here; a new skill needs
        // a row too.
        if (practice_of(skill)->is_tool(item)) professions.emplace_back(skill);
    }
    return professions.empty() ? "Material for crafting" : "Tool for " + join(professions, ", ");
}

} // namespace

std::string use_of(const Item& item) {
    const std::string type = lower(item.type);
    if (type == "healing" || type == "consumable") return fmt::format("Restores {} HP", item.effect);
    if (type == "mana") return fmt::format("Restores {} MP", item.effect);
    if (type == "revive") return "Gets the fallen back on their feet";
    if (type == "skill_respec") return "Gives all skill points back";
    if (type == "material") return use_of_material(item);
    if (type != "status_cure") return "";
    std::vector<std::string> cured;
    const json::array* names = find_array(item.bonus, "cures");
    for (const json::value& name : names ? *names : json::array()) cured.push_back(as_text(name).value_or(""));
    return "Cures " + join(cured, ", ");
}

} // namespace qm
