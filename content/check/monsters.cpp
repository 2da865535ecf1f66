#include <algorithm>

#include "check/world.h"
#include "model/item_catalogue.h"
#include "rules/fixed_abilities.h"
#include "rules/quest_table.h"
#include "rules/skilltree_catalog.h"

namespace check {
namespace {

std::string effect_of(std::string_view ability) {
    std::string file = output::small_letters(ability);
    std::replace(file.begin(), file.end(), ' ', '_');
    return "effects/" + (file == "greater_heal" || file == "cleanse" ? "heal" : file) + ".png";
}

void check_one(const World& world, std::string_view name, const qm::json::object& monster,
               const qm::SkilltreeCatalog& players, Report& report) {
    if (qm::text_or(monster, "name", "") != name) report.add("the monster ", name, " has another name in its entry");
    if (!world.has("monsters/" + output::small_letters(name) + ".png"))
        report.add("the monster ", name, " has no picture");
    for (const char* kind : {"magic", "skills"})
        if (const qm::json::array* abilities = qm::find_array(monster, kind))
            for (const qm::json::value& entry : *abilities) {
                const qm::json::object& ability = entry.as_object();
                const std::string called = qm::text_or(ability, "name", "");
                const bool own = qm::int_or(ability, "cost", 0) > 0 && qm::int_or(ability, "damage", 0) > 0;
                if (!own && !qm::make_fixed_ability(called) && !players.find(called))
                    report.add(name, " wants to use ", called, ", which is no ability of monsters");
                if (!world.has(effect_of(called))) report.add(name, " uses ", called, ", which has no effect to show");
            }
    if (const qm::json::array* drops = qm::find_array(monster, "drops"))
        for (const qm::json::value& drop : *drops) {
            const qm::json::object* item = drop.is_object() ? qm::find_object(drop.get_object(), "item") : nullptr;
            const std::string called = item ? qm::text_or(*item, "name", "") : "";
            const qm::Item* known = qm::find_item(called);
            // Only what is just like the catalogue's can be sold.
            if (!known)
                report.add(name, " drops an unknown ", called);
            else if (known->to_dict() != *item)
                report.add(name, " drops a ", called, " unlike that of the catalogue");
        }
}

} // namespace

void check_monsters(const World& world, Report& report) {
    std::map<std::string, std::set<std::string, std::less<>>, std::less<>> homes; // by monster
    for (const auto& [id, map] : world.maps())
        for (const auto& [x, y, boss] : map.document.bosses()) homes[boss].insert(id);
    for (const auto& [id, entry] : world.table("map_monsters.json")) {
        const Map* map = world.map(id);
        bool room = false;
        for (int y = 0; map && y < map->document.height(); ++y)
            for (int x = 0; x < map->document.width(); ++x) room |= map->document.encounter(x, y);
        if (!room) report.add("monsters shall live in ", std::string_view(id), ", where they have no ground");
        const qm::json::object* pool = entry.if_object();
        const qm::json::array* names = pool ? qm::find_array(*pool, "monsters") : nullptr;
        if (!names) continue;
        for (const qm::json::value& name : *names) homes[qm::as_text(name).value_or("")].emplace(std::string_view(id));
        // Each home keeps its kind.
        if (qm::int_or(*pool, "roaming", 0) < std::ssize(*names))
            report.add("fewer monsters roam ", std::string_view(id), " than kinds live there");
    }

    const std::string* skills = world.data().find("skills.txt");
    const qm::SkilltreeCatalog players = qm::parse_skilltree_workup_text(skills ? *skills : "");
    const qm::json::object& monsters = world.table("monsters.json");
    for (const qm::Quest& quest : qm::default_quest_defs())
        for (const qm::KillGoal& goal : quest.goals)
            if (!homes.contains(goal.monster) || !monsters.contains(goal.monster))
                report.add("a quest asks for ", goal.monster, ", which lives nowhere");
            else if (!homes.at(goal.monster).contains(qm::map_of_quest(quest.id)))
                report.add(quest.title, " sends people to ", qm::map_of_quest(quest.id), ", where no ", goal.monster,
                           " lives");
    for (const auto& [name, maps] : homes)
        if (!monsters.contains(name))
            report.add("monsters.json knows no ", name, ", which shall live in ", *maps.begin());
    for (const auto& [name, monster] : monsters) {
        if (!homes.contains(std::string_view(name))) report.add("nobody ever meets a ", std::string_view(name));
        if (monster.is_object()) check_one(world, name, monster.get_object(), players, report);
    }
}

} // namespace check
