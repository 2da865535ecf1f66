#include <algorithm>

#include "check/world.h"
#include "model/item_catalogue.h"
#include "model/map_id.h"
#include "model/map_title.h"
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

// Whoever takes a quest hears in town where he has to go, unless it names the town itself.
void check_quests(const World& world, Report& report) {
    const auto names = [](const Person& person, std::string_view place) {
        return person.map == "wendlemoor" && person.role.empty() &&
               std::ranges::any_of(person.lines, [&](const auto& line) { return line.find(place) != std::string::npos; });
    };
    for (const qm::Quest& quest : qm::default_quest_defs()) {
        if (quest.location == qm::map_title(qm::STARTING_TOWN.text())) continue;
        if (std::ranges::none_of(world.people(), [&](const Person& one) { return names(one, quest.location); }))
            report.add("nobody in town says where ", quest.location, " is, where ", quest.title, " sends people");
    }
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
    check_quests(world, report);
    for (const std::string& giver : givers)
        if (!names.contains(giver)) report.add("nobody is called ", giver, ", who gives the quests of the story");
}

} // namespace check
