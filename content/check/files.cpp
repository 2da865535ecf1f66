// What the programs ask for by name, some of which they don't start without. Everything else must have a reason to be
// there, or nobody will ever see or hear it.
#include <algorithm>

#include "base/words.h"
#include "characters/hair.h"
#include "check/world.h"
#include "model/item_catalogue.h"
#include "model/item_kinds.h"
#include "rules/fixed_abilities.h"
#include "rules/gathering.h"
#include "rules/skilltree_catalog.h"
#include "rules/status.h"

namespace check {
namespace {

using Names = std::set<std::string, std::less<>>;

// Each name between the blanks of a list, with what stands around it.
void add_each(Names& names, std::string_view start, std::string_view list, std::string_view end) {
    for (const std::string& name : qm::split(list, ' '))
        if (!name.empty()) names.insert(std::string(start) + name + std::string(end));
}

Names asked_for_by_name() {
    Names names{
        "version.txt",
        "skills.txt",
        "npcs.json",
        "teleport_links.json",
        "monsters.json",
        "map_monsters.json",
        "map_backgrounds.json",
        "cloud_excluded_maps.json",
        "night_excluded_maps.json",
        "always_dark_maps.json",
        "firefly_maps.json",
        "fonts/ByteBounce.ttf",
        "fonts/joystix_monospace.ttf",
        "fonts/MedodicaRegular.otf",
        "login/QMlogo.png",
        "npcs/default.png",
        "scene/default.png",
        "tiles/player/acessories/torso_gray_shirt.png",
        "tiles/player/acessories/legs_gray_pants.png",
        "tiles/player/hair/1-Buzz-Cut-Hair.png",
    };
    add_each(names, "sounds/",
             "attack intro victory level_up menu_move menu_confirm menu_cancel menu_back menu_select door_open "
             "door_close thunder1 thunder2 thunder3 rain login_bgm battle_bgm world_bgm",
             ".ogg");
    add_each(names, "tiles/clouds/cloud", "1 2 3 4 5 6 7", ".png");
    add_each(names, "tiles/smoke/smoke", "1 2 3 4 _winter1 _winter2 _winter3 _winter4", ".png");
    add_each(names, "tiles/professions/", "oresheet treesheet berrysheet fishingsheet", ".png");
    add_each(names, "tiles/player/hair/Female_Hair", "1 2 3 4", ".png");
    add_each(names, "tiles/player/",
             "base base_gray warrior mage cleric thief archer beast_master warrior_new mage_new cleric_new thief_new "
             "warrior_new_gray mage_new_gray cleric_new_gray thief_new_gray "
             "aura_yellow aura_red aura_blue aura_white",
             ".png");
    add_each(names, "tiles/menu/",
             "QMIcon selection utility_icons controller_diagram_full lwarrior lmage lcleric lthief lplayer weapon "
             "offhand helmet chest gloves legs boots lantern accessory1 accessory2 staff crafting potion "
             "spellicons/healinglight spellicons/purify",
             ".png");
    add_each(names, "effects/", "slash heal mana steal shadow_step sleep stun blind poison bleed frozen paralyze potion phoenix_down "
             "antidote cure_blind blueberries strawberries blueberry strawberry cooked_fish fruit_skewer hearty_stew",
             ".png");
    return names;
}

// What the world's own tables and the game's name: people, monsters, abilities, items, maps.
Names named_in_tables(const World& world) {
    Names names;
    for (const Person& person : world.people()) names.insert(person.sheet);
    for (const auto& [monster, entry] : world.table("monsters.json"))
        names.insert("monsters/" + output::small_letters(monster) + ".png");
    for (const auto& [map, scene] : world.table("map_backgrounds.json"))
        names.insert("scene/" + qm::as_text(scene).value_or("") + ".png");
    for (const auto& [id, map] : world.maps()) {
        names.insert("maps/" + id + ".json");
        for (std::size_t length = 1; length <= id.size(); ++length) // one tune may serve all caves
            names.insert("sounds/map_" + id.substr(0, length) + "_bgm.ogg");
        for (const std::string& tileset : map.document.tilesets()) names.insert("tiles/" + tileset);
    }

    Names effects;
    for (const qm::AbilitySpec& ability : qm::parse_skilltree_workup_text(*world.data().find("skills.txt")).abilities)
        effects.insert(qm::underscored(ability.base_name));
    for (const qm::AbilityPtr& ability : qm::fixed_abilities()) effects.insert(qm::underscored(ability->name()));
    for (const std::string_view status : qm::negative_statuses()) effects.emplace(status);
    for (const auto& [monster, entry] : world.table("monsters.json"))
        if (const qm::json::array* spells = entry.is_object() ? qm::find_array(entry.get_object(), "magic") : nullptr)
            for (const qm::json::value& spell : *spells)
                if (spell.is_object()) effects.insert(qm::underscored(qm::text_or(spell.get_object(), "name", "")));
    for (const qm::CatalogueEntry& entry : qm::item_catalogue()) {
        names.insert("tiles/menu/" + qm::item_name_icon_key(entry.item->name) + ".png");
        for (const char* place : {"head", "body", "legs", "boots", "gloves", "weapon", "offhand", "cape"})
            names.insert("tiles/player/accessories/" + std::string(place) + '/' + qm::sprite_token(entry.item->name) +
                         ".png");
        if (entry.item->type != "equipment" && entry.item->type != "material") effects.insert(qm::underscored(entry.item->name));
    }
    for (const std::string& effect : effects) names.insert("effects/" + effect + ".png");
    for (const char* skill : {"Mining", "Woodcutting", "Fishing"})
        names.insert("tiles/player/tools/player_" + std::string(qm::practice_of(skill)->swung) + ".png");
    return names;
}

// Of these folders the game makes catalogues: whatever lies there is offered to the players.
bool is_offered(std::string_view file) {
    return file.starts_with("tiles/familiars/") || file.starts_with("tiles/player/hair/") ||
           file.starts_with("tiles/player/hair_under_hats/");
}

} // namespace

void check_files(const World& world, Report& report) {
    const Names asked = asked_for_by_name();
    for (const std::string& file : asked)
        if (!world.has(file)) report.add("there is no ", file);
    for (const auto& [map, scene] : world.table("map_backgrounds.json"))
        if (const std::string name = qm::as_text(scene).value_or(""); !world.has("scene/" + name + ".png"))
            report.add("there is no picture ", name, " for the fights in ", std::string_view(map));

    if (!world.has("skills.txt")) return;
    const Names named = named_in_tables(world);
    for (const auto& [file, bytes] : world.data().all()) {
        if (file.starts_with('.') || asked.contains(file) || named.contains(file) || is_offered(file)) continue;
        // The settings of an effect lie beside its picture.
        if (file.starts_with("effects/") && file.ends_with(".json") &&
            world.has(file.substr(0, file.size() - 4) + "png"))
            continue;
        report.add("nobody ever sees or hears ", file);
    }
}

} // namespace check
