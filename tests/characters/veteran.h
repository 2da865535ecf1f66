// A small world for tests and measurements: a few skill trees, and a character with something in every field.
#pragma once

#include <string_view>

#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/player.h"
#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "model/job_class.h"
#include "rules/skilltree_catalog.h"
#include "rules/skilltree_system.h"

namespace qm::test {

// Parses the text below into a catalogue and puts it in the place of the one in use. Nothing here
// puts the former one back. Call it before veteran(), which spends its points on whatever
// list_nodes() gives at that moment.
inline void use_small_skill_trees() {
    static constexpr std::string_view TEXT = R"(
Status effects:
Dazed - Slow.
***Skill Trees***
***Warrior Tree***
Shield Line;
STR Scaled
Name: Rim Knock
Base dmg: 12 blunt
Mana cost: 3
Range: 1 enemy
Description: Knocks 1 target enemy with the shield rim, which leaves it dazed for 1 turn.
Requires: 1 SP
Name: Closed Wall x3
Mana cost: 4
Range: self
Description: Stand firm and gain 2 physical barriers and 1 magic barrier.
Requires: 1/2/3 SP, Rim Knock
______
***Mage Tree***
Fire Line;
INT Scaled
Name: Ember Dart
Base dmg: 16 magic
Mana cost: 4
Magic cast time: 0
Range: 1 enemy
Description: A dart of fire strikes 1 target enemy, which is burned for 2 turns.
Requires: 1 SP
)";
    use_skilltree_catalog(std::make_shared<const SkilltreeCatalog>(parse_skilltree_workup_text(TEXT)));
    // Comes after the change of catalogue, so that the cache is not refreshed from the old one.
    refresh_cache();
}

// Gives the item and puts it on.
inline bool wear(Player& player, const Item& item, const PaperDoll* paper_doll = nullptr) {
    player.inventory.add(item);
    for (std::size_t i = 0; i < player.inventory.stacks.size(); ++i) {
        // The stack is looked up by name, because add() doesn't say where the item went. With
        // several stacks of that name the first is put on, even if he had it before.
        if (player.inventory.stacks[i].item.name == item.name) return equip_item(player, i, paper_doll).done;
    }
    return false;
}
// A name that the catalogue doesn't have gives false and leaves the player as he was.
inline bool wear(Player& player, std::string_view name, const PaperDoll* paper_doll = nullptr) {
    const Item* item = find_item(name);
    return item && wear(player, *item, paper_doll);
}

inline Player veteran() {
    Player player(12, 34, "mira");
    player.level = 20;
    player.exp = 321;
    // Worked out from level and exp, so that the three numbers agree. Change those two above this
    // line.
    player.total_exp = total_exp_from_level_exp(player.level, player.exp);
    player.gold = 98'765;
    player.jobclass = "Warrior";
    player.stats = {{"STR", 44}, {"INT", 15}, {"SPD", 14}, {"LCK", 16}, {"DEF", 5}, {"MDEF", 5}};
    for (const std::string_view name :
         {"Sunsteel Greatsword", "Aegis Bulwark", "Vanguard Helm", "Vanguard Cuirass", "Vanguard Gauntlets",
          "Vanguard Greaves", "Vanguard Sabatons", "Ember Lantern", "Warrior's Signet", "Valor Emblem"}) {
        wear(player, name);
    }
    // The vanity slots are filled directly, without the bag or equip_item(). Both names must be in
    // the catalogue, for the pointer is followed unchecked.
    player.gear[GearSlot::vanity_head] = *find_item("Party Hat");
    player.gear[GearSlot::vanity_cape] = *find_item("Quiver");
    for (std::size_t i = 0; i < 40; ++i) {
        // Takes entries 0, 4, 8 and so on up to 156, so the catalogue needs at least 157. The
        // quantities run from 1 to 9 and begin again: i = 8 gives 9, i = 9 gives 1.
        player.inventory.add(*item_catalogue()[i * 4].item, static_cast<std::int64_t>(i % 9 + 1));
    }
    player.hp = 150;
    player.mp = 12;
    for (const SkillTreeNode* node : list_nodes()) {
        // Asked anew before each node, since the one before may have cost points. It stops with
        // fewer than 3 left, or when the nodes run out.
        if (get_skill_points_available(player) < 3) break;
        spend_skill_point(player, node->id);
    }
    player.monster_kills = {{"Slime", 80}, {"Dark Imp", 31}, {"Cerberus", 2}};
    player.known_enemy_weaknesses = {{"slime", {"fire", "bow"}}, {"dark imp", {"staff"}}};
    player.boss_cooldowns = {{"cave:cerberus:4:7", 1'700'000'000'000}};
    add_xp(player.professions, "Mining", 5000);
    player.map = "data/maps/wendlemoor.json";
    player.direction = Direction::left;
    player.statuses.set("poison", 2);
    player.statuses.set("bleed_stacks", 3);
    player.look.hair_color = Rgb{90, 40, 10};
    player.look.chat_text_color = Rgb{255, 240, 200};
    player.look.color_overlay = Appearance::Overlay{10, 20, 30, 220};
    player.look.aura_enabled = true;
    player.look.aura_style = "blue";
    player.look.sprite_path = "data/tiles/player/base.png";
    player.look.premium_owned_skins = {"warrior_new"};
    player.look.premium_selected_skin = "warrior_new";
    return player;
}

} // namespace qm::test
