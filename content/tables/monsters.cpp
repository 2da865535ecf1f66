#include "tables/monsters.h"

#include <algorithm>

#include "monsters/monsters.h"
#include "output/json.h"
#include "output/place.h"

namespace tables {

using namespace output;

// Every mage is glad of a monster that is all armour, every warrior of one that is all magic: DEF slows weapons down,
// MDEF spells. Neither helps against the spells of monsters, so every pack in Serpents Cave has one: bites alone don't
// hurt who wears plates. From the forest on, hide and plates take the best part of a plain blow, but nothing of true
// damage: whoever only attacks gets through the story, in twice the time.
// One's first ability, with a boost, fells a Slime, a Rabbit or a Wolf at one blow. A Snake or a Hawk mostly takes two.
// Most come in packs (places.cpp), and each has a habit that one learns and answers: who heals is beaten first, who
// charges is stunned. Runa in town names the trick of each boss.
const std::vector<Monster>& monsters() {
    static const std::vector<Monster> ALL{
        // the meadows
        {.name = "Slime", .level = 1, .hp = 20, .stats = {.STR = 0, .DEF = 1, .MDEF = 1, .SPD = 3, .LCK = 2},
         .exp = 5, .gold = 9,
         .loot = {{"Wax", 40}, {"Blueberries", 20}, {"Potion", 10}}},
        {.name = "Rabbit", .level = 1, .hp = 20, .stats = {.STR = 0, .DEF = 0, .MDEF = 0, .SPD = 9, .LCK = 15},
         .exp = 4, .gold = 7,
         .loot = {{"Bunny Fur", 50}, {"Blueberries", 40}, {"Rabbit Ears", 15}, {"Rabbit Eye", 10},
                  {"Lucky Rabbits Foot", 5}}},
        {.name = "Snake", .level = 2, .hp = 36, .mp = 12, .stats = {.STR = 2, .DEF = 1, .MDEF = 1, .SPD = 6},
         .exp = 9, .gold = 13,
         .spells = {{"Venom Spit"}},
         .loot = {{"Scale", 40}, {"Antidote", 10}}},
        {.name = "Hawk", .level = 2, .hp = 32, .mp = 8, .stats = {.STR = 3, .DEF = 1, .MDEF = 2, .SPD = 10},
         .exp = 9, .gold = 13,
         .skills = {"Wing Attack"},
         .loot = {{"Twine", 30}, {"Beast Claw", 20}}},
        // the woods behind them
        {.name = "Wolf", .level = 3, .hp = 24, .mp = 8, .stats = {.STR = 1, .DEF = 3, .MDEF = 2, .SPD = 8},
         .exp = 10, .gold = 10,
         .skills = {"Bite"},
         .loot = {{"Leather", 30}, {"Sinew", 18}, {"Fur", 18}}},
        {.name = "Goblin", .level = 4, .hp = 28, .mp = 8, .stats = {.STR = 2, .DEF = 5, .MDEF = 2, .SPD = 5},
         .exp = 13, .gold = 15,
         .skills = {"Bash"},
         .loot = {{"Shiny Pebble", 25}, {"Leather", 18}, {"Linen Cloth", 18}, {"Cooking Pot", 5}}},
        // Serpents Cave
        {.name = "Bat", .level = 6, .tier = 1, .hp = 36, .mp = 24,
         .stats = {.STR = 6, .DEF = 3, .MDEF = 5, .SPD = 11, .INT = 16},
         .exp = 20, .gold = 20,
         .spells = {{"Life Drain"}},
         .loot = {{"Bone Shard", 25}, {"Cure Blind", 6}}},
        {.name = "Spider", .level = 8, .tier = 1, .hp = 43, .mp = 18,
         .stats = {.STR = 6, .DEF = 12, .MDEF = 4, .SPD = 7, .INT = 12},
         .exp = 27, .gold = 25,
         .spells = {{"Venom Spit"}},
         .loot = {{"Thread", 30}, {"Silk Scrap", 6}}},
        {.name = "Poison Spider", .level = 9, .tier = 1, .hp = 48, .mp = 20,
         .stats = {.STR = 6, .DEF = 12, .MDEF = 6, .SPD = 7, .INT = 12},
         .exp = 32, .gold = 29, .blue_barriers = 1,
         .spells = {{"Poison"}, {"Venom Spit"}},
         .loot = {{"Thread", 25}, {"Antidote", 12}}},
        // the way under the mountain
        {.name = "Squir", .level = 11, .tier = 1, .hp = 50,
         .stats = {.STR = 7, .DEF = 10, .MDEF = 6, .SPD = 18, .LCK = 20},
         .exp = 22, .gold = 24,
         .loot = {{"Fur", 40}, {"Horn Fragment", 20}}},
        {.name = "Imp", .level = 14, .tier = 2, .hp = 86, .mp = 40,
         .stats = {.STR = 10, .DEF = 24, .MDEF = 12, .SPD = 12, .INT = 8},
         .exp = 45, .gold = 41, .blue_barriers = 1,
         .spells = {{"Fireball", 8, 8}},
         .loot = {{"Enchanted Dust", 18}, {"Coal", 18}, {"Ember Lantern", 2}}},
        {.name = "Dark Imp", .level = 16, .tier = 2, .hp = 98, .mp = 50,
         .stats = {.STR = 11, .DEF = 28, .MDEF = 14, .SPD = 13, .INT = 10},
         .exp = 53, .gold = 48, .blue_barriers = 2,
         .spells = {{"Fireball", 8, 8}, {"Blind"}},
         .loot = {{"Enchanted Dust", 25}, {"Scholar Grimoire", 2}}},
        {.name = "Scorpion", .level = 16, .tier = 2, .hp = 114, .mp = 18,
         .stats = {.STR = 12, .DEF = 66, .MDEF = 4, .SPD = 8},
         .exp = 58, .gold = 50, .red_barriers = 2,
         .spells = {{"Venom Spit"}}, .skills = {"Tail Swipe"},
         .loot = {{"Scale", 25}, {"Horn Fragment", 18}, {"Antidote", 9}}},
        // Firefly Forest
        {.name = "Orc", .level = 12, .tier = 2, .hp = 114, .mp = 12,
         .stats = {.STR = 13, .DEF = 30, .MDEF = 6, .SPD = 6},
         .exp = 51, .gold = 48, .red_barriers = 1,
         .skills = {"Bash", "Power Strike"},
         .loot = {{"Thick Hide", 25}, {"Tanned Leather", 12}, {"Steel Gauntlets", 2}}},
        {.name = "Treant", .level = 16, .tier = 2, .hp = 168, .mp = 12,
         .stats = {.STR = 16, .DEF = 54, .MDEF = 10, .SPD = 3},
         .exp = 85, .gold = 71, .red_barriers = 2,
         .skills = {"Bash"},
         .loot = {{"Resin", 40}, {"Hardwood Plank", 20}}},
        {.name = "Fae", .level = 16, .tier = 2, .hp = 114, .mp = 60,
         .stats = {.STR = 12, .DEF = 12, .MDEF = 18, .SPD = 16, .INT = 20, .LCK = 10},
         .exp = 77, .gold = 75, .blue_barriers = 2,
         .spells = {{"Sleep"}, {"Heal", 10, 25}},
         .loot = {{"Enchanted Dust", 30}, {"Will-o-Wisp Lamp", 3}}},
        // the mountain
        {.name = "Troll", .level = 20, .tier = 2, .hp = 220, .mp = 24,
         .stats = {.STR = 19, .DEF = 56, .MDEF = 8, .SPD = 5},
         .exp = 105, .gold = 92, .red_barriers = 2,
         .skills = {"Bash", "Dropped Boulder"},
         .loot = {{"Thick Hide", 40}, {"Resin", 10}}},

        // The four who wait. The King drops what heroes of his level can just wear; the Hound and the Flame each have
        // half of every class's set; the Dragon has what nobody else has. It is their armour that keeps away who comes too
        // early, also with friends: hit points alone would only make it longer.
        {.name = "Skeleton King", .level = 10, .tier = BOSS, .hp = 620, .mp = 60,
         .stats = {.STR = 17, .DEF = 26, .MDEF = 14, .SPD = 8, .INT = 10},
         .exp = 260, .gold = 300, .red_barriers = 2, .blue_barriers = 2,
         .spells = {{"Frostbite"}, {"Blind"}}, .skills = {"Bash"},
         .loot = {{"Steel Broadsword"}, {"Rune Staff"}, {"Blessing Mace"}, {"Fine Dagger"}, {"Rhand Archer Bow"},
                  {"Knight Helm"}, {"Sage Circlet"}, {"Oracle Veil"}, {"Nightshade Hood"}, {"Scout Boots"}}},
        {.name = "Cerberus", .level = 14, .tier = BOSS, .hp = 780, .mp = 90,
         .stats = {.STR = 21, .DEF = 50, .MDEF = 22, .SPD = 11, .INT = 12},
         .exp = 470, .gold = 500, .red_barriers = 3, .blue_barriers = 1,
         .spells = {{"Fire Breath"}}, .skills = {"Bite", "Howl"},
         .loot = {{"Vanguard Gauntlets"}, {"Vanguard Sabatons"}, {"Arcanist Mitts"}, {"Arcanist Sandals"},
                  {"Sanctified Wraps"}, {"Sanctified Sandals"}, {"Shadowstalker Grips"}, {"Shadowstalker Treads"},
                  {"Scout Gloves"}, {"Scout Quiver"}}},
        {.name = "Giant Flame", .level = 18, .tier = BOSS, .hp = 1200, .mp = 180,
         .stats = {.STR = 26, .DEF = 50, .MDEF = 28, .SPD = 10, .INT = 24},
         .exp = 740, .gold = 700, .red_barriers = 1, .blue_barriers = 4,
         .spells = {{"Cinder Storm", 12, 22}, {"Kiln Breath"}},
         .loot = {{"Vanguard Helm"}, {"Vanguard Cuirass"}, {"Arcanist Hat"}, {"Arcanist Robes"},
                  {"Sanctified Visor"}, {"Sanctified Vestments"}, {"Shadowstalker Hood"}, {"Shadowstalker Jerkin"},
                  {"Scout Hat"}, {"Scout Poncho"}}},
        {.name = "Dragon", .level = 22, .tier = BOSS, .hp = 1260, .mp = 220,
         .stats = {.STR = 27, .DEF = 72, .MDEF = 22, .SPD = 12, .INT = 18},
         .exp = 1240, .gold = 1200, .red_barriers = 4, .blue_barriers = 3,
         .spells = {{"Sky Fire", 14, 28}, {"Crown of Embers"}}, .skills = {"Tail Swipe", "Wing Attack"},
         .loot = {{"Sunsteel Greatsword"}, {"Aegis Bulwark"}, {"Crystal Staff"}, {"Spellbook of Echoes"},
                  {"Consecrated Mace"}, {"Blessed Shield"}, {"Twin Fang Daggers"}, {"Scout Pants"}}},
    };
    return ALL;
}

namespace {

std::string text_of(const Stats& stats) {
    return object({{"STR", stats.STR}, {"DEF", stats.DEF}, {"MDEF", stats.MDEF}, {"SPD", stats.SPD},
                   {"LCK", stats.LCK}, {"INT", stats.INT}});
}

std::string text_of(const Spell& spell) {
    if (!spell.cost) return object({{"name", in_quotes(spell.name)}});
    return object({{"name", in_quotes(spell.name)}, {"cost", spell.cost}, {"damage", spell.damage}});
}

std::string picture_of(const Monster& monster) {
    return "data/monsters/" + output::small_letters(monster.name) + ".png";
}

std::string text_of(const Monster& monster, const ItemText& item_json) {
    const bool has_battle_row = std::ranges::any_of(::monsters::bestiary(), [&](const ::monsters::Monster& painted) {
        return painted.key == monster.name && painted.paint_in_battle;
    });
    const auto spell = [](const Spell& one) { return text_of(one); };
    const auto skill = [](std::string_view name) { return object({{"name", in_quotes(name)}}); };
    const auto drop = [&](const Loot& loot) {
        return object({{"item", item_text(item_json, loot.item, monster.name)}, {"chance", share(loot.chance)}});
    };
    return object({
        {"name", in_quotes(monster.name)},
        {"tier", monster.tier},
        {"hp", monster.hp},
        {"mp", monster.mp},
        {"atk", monster.stats.STR},
        {"speed", monster.stats.SPD},
        {"stats", text_of(monster.stats)},
        {"exp", monster.exp},
        {"gold", monster.gold},
        {"physical_barrier_max", monster.red_barriers},
        {"magic_barrier_max", monster.blue_barriers},
        {"weaknesses", "[]"},
        {"magic", listed(monster.spells, spell)},
        {"skills", listed(monster.skills, skill)},
        {"ai_tags", monster.tier == BOSS ? "[\"boss\"]" : "[]"},
        {"drops", listed(monster.loot, drop)},
        {"sprite_path", output::in_quotes(picture_of(monster))},
        {"world_sheet_rows", has_battle_row ? 5 : 4},
        {"battle_sprite_index", has_battle_row ? 16 : 8},  // else the first cell that looks to the right
        {"battle_frame_w", 64},
        {"battle_frame_h", 64},
    });
}

}  // namespace

std::string monsters_json(const ItemText& item_json) {
    return '{' + joined(monsters(), ",\n", [&](const Monster& monster) {
        return in_quotes(monster.name) + ':' + text_of(monster, item_json);
    }) + "}\n";
}

}  // namespace tables
