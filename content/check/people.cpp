#include <algorithm>

#include "check/world.h"
#include "model/item_catalogue.h"
#include "rules/quest_table.h"

namespace check {
namespace {

void check_place(const Person& person, const Map& map, Report& report) {
    const auto [x, y] = person.tile;
    const qm::MapDocument& document = map.document;
    if (!map.free(person.tile) || map.pad(person.tile) || document.bosses().at(x, y) || document.interactive().at(x, y))
        report.add(person.name, " stands on something at ", map.id, person.tile);
    // Walkers sleep in an open doorway and step out of it in the morning.
    if (!person.stationary && !map.free(person.tile + Point{0, 1}))
        report.add(person.name, " at ", map.id, person.tile, " can't leave the house: the tile below is blocked");
    for (const Point step : STEPS)
        if (map.pad(person.tile + step))
            report.add(person.name, " at ", map.id, person.tile, " stands where players arrive");
}

} // namespace

void check_people(const World& world, Report& report) {
    // What new characters buy first.
    std::set<std::string, std::less<>> tools{"Beginner Pickaxe", "Sturdy Axe",   "Fishing Rod",
                                             "Cooking Pot",      "Crafting Kit", "Smithing Hammer"};
    std::set<std::string, std::less<>> names, roles;
    for (const Person& person : world.people()) {
        if (!names.insert(person.name).second) report.add("there are two people called ", person.name);
        if (!world.has(person.sheet)) report.add(person.name, " has no picture ", person.sheet);
        if (const Map* map = world.map(person.map))
            check_place(person, *map, report);
        else
            report.add(person.name, " lives in ", person.map, ", which does not exist");
        for (const std::string& item : person.wares) {
            if (!qm::catalogue_item(item)) report.add(person.name, " in ", person.map, " sells an unknown ", item);
            tools.erase(item);
        }
        if (person.role.empty()) continue;
        roles.insert(person.role);
        // By night walkers are at home, and a server starts at midnight.
        if (!person.stationary) report.add(person.name, " offers a service and must stay in one place");
    }
    for (const std::string& tool : tools) report.add("nobody sells a ", tool);
    for (const char* role : {"innkeeper", "questgiver", "shopkeeper", "weapon_shop", "armor_shop", "blacksmith",
                             "artisan", "barber", "premium_shop"})
        if (!roles.contains(role)) report.add("nobody is ", role);
    std::set<std::string> givers;
    for (const qm::Quest& quest : qm::default_quest_defs())
        if (quest.is_story()) givers.insert(quest.giver);
    for (const std::string& giver : givers)
        if (!names.contains(giver)) report.add("nobody is called ", giver, ", who gives the quests of the story");
}

} // namespace check
