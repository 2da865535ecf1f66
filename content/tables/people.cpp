#include "tables/people.h"

#include "output/json.h"

namespace tables {

using namespace output;

std::vector<Folk> everybody() {
    std::vector<Folk> all;
    for (const auto& part : {townsfolk(), shops(), wanderers()}) all.insert(all.end(), part.begin(), part.end());
    return all;
}

namespace {

std::string_view role_of(Job job) {
    switch (job) {
        case Job::INNKEEPER: return "innkeeper";
        case Job::QUEST_GIVER: return "questgiver";
        case Job::BARBER: return "barber";
        case Job::COSTUMER: return "premium_shop";
        case Job::POTION_SELLER: return "shopkeeper";
        case Job::WEAPON_SELLER: return "weapon_shop";
        case Job::ARMOR_SELLER: return "armor_shop";
        case Job::BLACKSMITH: return "blacksmith";
        case Job::ARTISAN: return "artisan";
        case Job::NONE:
        case Job::STROLLS: break;
    }
    return "";
}

std::string text_of(const Person& person, std::string_view map, const ItemText& item_json) {
    for (const std::string_view item : person.wares) item_text(item_json, item, person.name);

    const std::string_view role = role_of(person.job);
    return object({
        {"name", in_quotes(person.name)},
        {"map_name", in_quotes(map)},
        {"x", person.x},
        {"y", person.y},
        {"sprite", in_quotes("npcs/" + std::string(person.sheet) + ".png")},
        {"stationary", person.job == Job::STROLLS ? "false" : "true"},
        {"role", role.empty() ? "" : in_quotes(role)},
        {"dialogue", listed(person.lines, in_quotes)},
        {"inventory", person.wares.empty() ? "" : listed(person.wares, in_quotes)},
        {"way", person.way.empty() ? "" : in_quotes(person.way)},
    });
}

}  // namespace

std::string people_json(const ItemText& item_json) {
    return '[' + joined(everybody(), ",\n", [&](const Folk& folk) {
        return joined(folk.people, ",\n", [&](const Person& person) { return text_of(person, folk.map, item_json); });
    }) + "]\n";
}

}  // namespace tables
