// What the programs ask for by name. Some of it they don't start without.
#include "check/world.h"

namespace check {

void check_files(const World& world, Report& report) {
    for (const char* sound : {"attack",
                              "intro",
                              "victory",
                              "level_up",
                              "menu_move",
                              "menu_confirm",
                              "menu_cancel",
                              "menu_back",
                              "menu_select",
                              "door_open",
                              "door_close",
                              "thunder1",
                              "thunder2",
                              "thunder3",
                              "rain",
                              "login_bgm",
                              "battle_bgm",
                              "world_bgm",
                              "map_wendlemoor_bgm",
                              "map_forest_bgm",
                              "map_cave1_bgm",
                              "map_caveroute1_bgm",
                              "map_caveroute2_bgm",
                              "map_caveroute3_bgm"})
        if (!world.has("sounds/" + std::string(sound) + ".ogg")) report.add("there is no sound called ", sound);

    std::vector<std::string> needed{
        "fonts/ByteBounce.ttf",
        "fonts/joystix_monospace.ttf",
        "fonts/MedodicaRegular.otf",
        "version.txt",
        "teleport_links.json",
        "monsters.json",
        "map_monsters.json",
        "map_backgrounds.json",
        "cloud_excluded_maps.json",
        "night_excluded_maps.json",
        "always_dark_maps.json",
        "firefly_maps.json",
        "login/QMlogo.png",
        "tiles/menu/QMIcon.png",
        "tiles/menu/selection.png",
        "tiles/menu/utility_icons.png",
        "tiles/player/base.png",
        "tiles/player/acessories/torso_gray_shirt.png",
        "tiles/player/acessories/legs_gray_pants.png",
        "tiles/player/hair/1-Buzz-Cut-Hair.png",
        "npcs/default.png",
        "scene/default.png",
    };
    for (int i = 1; i <= 8; ++i) needed.push_back("tiles/clouds/cloud" + std::to_string(i) + ".png");
    for (int i = 1; i <= 4; ++i) {
        needed.push_back("tiles/smoke/smoke" + std::to_string(i) + ".png");
        needed.push_back("tiles/smoke/smoke_winter" + std::to_string(i) + ".png");
        needed.push_back("tiles/player/hair/Female_Hair" + std::to_string(i) + ".png");
    }
    for (const char* sheet : {"ore", "tree", "berry", "fishing"})
        needed.push_back("tiles/professions/" + std::string(sheet) + "sheet.png");
    for (const char* effect :
         {"sleep",        "stun",      "blind",        "poison",      "bleed",        "frozen",
          "paralyze",     "paralyzed", "slash",        "heal",        "mana",         "steal",
          "shadow_step",  "potion",    "phoenix_down", "antidote",    "cure_blind",   "blueberries",
          "strawberries", "blueberry", "strawberry",   "cooked_fish", "fruit_skewer", "hearty_stew"})
        needed.push_back("effects/" + std::string(effect) + ".png");
    for (const std::string& file : needed)
        if (!world.has(file)) report.add("there is no ", file);

    for (const auto& [map, scene] : world.table("map_backgrounds.json"))
        if (const std::string name = qm::as_text(scene).value_or(""); !world.has("scene/" + name + ".png"))
            report.add("there is no picture ", name, " for the fights in ", std::string_view(map));
    for (const auto& [name, bytes] : world.data().all())
        if (name.starts_with("monsters/") && !name.ends_with(".png")) report.add(name, " is no picture of a monster");
}

} // namespace check
