#include <algorithm>

#include "base/text.h"
#include "check/world.h"
#include "rules/recipes.h"

namespace check {
namespace {

using Names = std::set<std::string, std::less<>>;

} // namespace

Names things_found(const World& world) {
    Names had;
    for (const Person& person : world.people()) had.insert(person.wares.begin(), person.wares.end());
    for (const auto& [id, map] : world.maps())
        for (const auto& [x, y, cell] : map.document.interactive())
            if (const qm::NodeCell* node = cell.node())
                // At the other places of work things are only made of other things.
                for (const char* gathering : {"mining", "woodcutting", "fishing", "foraging"})
                    if (qm::lower(node->skill) == gathering) had.insert(node->item);
    for (const auto& [name, monster] : world.table("monsters.json"))
        if (const qm::json::array* drops =
                monster.is_object() ? qm::find_array(monster.get_object(), "drops") : nullptr)
            for (const qm::json::value& drop : *drops)
                if (const qm::json::object* item =
                        drop.is_object() ? qm::find_object(drop.get_object(), "item") : nullptr)
                    had.insert(qm::text_or(*item, "name", ""));
    return had;
}

void check_materials(const World& world, Report& report) {
    Names had = things_found(world);
    const auto covered = [&](const qm::Ingredient& need) {
        return std::any_of(need.names.begin(), need.names.end(),
                           [&](const std::string& item) { return had.contains(item); });
    };
    constexpr auto PROFESSIONS = std::to_array<std::string_view>({"Smithing", "Crafting", "Cooking"});
    // What can be made may be needed for something else.
    for (std::size_t before = 0; before != had.size();) {
        before = had.size();
        for (const std::string_view profession : PROFESSIONS)
            for (const qm::Recipe& recipe : qm::recipes_of(profession)) {
                if (!std::all_of(recipe.ingredients.begin(), recipe.ingredients.end(), covered)) continue;
                had.insert(recipe.item);
                for (const auto& [item, quantity] : recipe.byproducts) had.insert(item);
            }
    }
    Names told;
    for (const std::string_view profession : PROFESSIONS)
        for (const qm::Recipe& recipe : qm::recipes_of(profession))
            for (const qm::Ingredient& need : recipe.ingredients)
                if (!covered(need) && told.insert(need.names.front()).second)
                    report.add("the recipe for ", recipe.item, " needs ", need.names.front(), ", which nobody can get");
}

} // namespace check
