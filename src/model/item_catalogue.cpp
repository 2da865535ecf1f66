#include "model/item_catalogue.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <stdexcept>
#include <unordered_map>

#include "base/text.h"

namespace qm {
namespace {

constexpr std::string_view common = "common", uncommon = "uncommon", rare = "rare", epic = "epic";

struct Row {
    std::string_view key;
    std::string_view kind; // what it does when used; for gear, where it is worn
    int level;
    std::string_view rarity;
    int effect; // points restored; for gear its power, which only menus show
    std::string_view bonus;
    int price;
    std::string_view tags;
    std::string_view set = {};  // the set that it is a piece of
    std::string_view name = {}; // when it is not the key
};

// All items, to be read and balanced as a whole. What holds from row to row:
//   rarity   follows the level: common up to 3, uncommon up to 7, rare up to 10, epic beyond. Aegis Bulwark and the two
//            pieces of fancy dress are the exceptions.
//   price    grows with the level, and nothing gives more for less than a later piece of its class and slot. A piece of
//            a set counts with its share of the set's bonus. Shops buy for half the price. Materials cost 8 to 32 when
//            common, 20 to 60 when uncommon and 32 to 82 when rare. So gear is worth more than what it is made of,
//            which gen_data --check watches; only the Arcane Lantern isn't.
//   bonus    warriors DEF and STR; mages INT, MDEF and MP; clerics MDEF and INT; thieves SPD and LCK; archers STR, LCK
//            and SPD. Shoes also make others than thieves fast.
// Recipes for gear without one of its own are made from slot, level, rarity and tags (rules/recipes.cpp), and stand in
// the crafting menu in the order of this table.
// clang-format off
constexpr Row ITEMS[] = {
    // food and medicine
    {"Potion",              "healing",    1, common,   50, "",                     100, ""},
    {"Elixir",              "mana",       1, common,   50, "",                     100, ""},
    {"Phoenix Down",        "revive",     1, common,   30, "",                     300, ""},
    {"Party Hat",           "helmet",     1, rare,      0, "",                     250, "vanity cosmetic hat"},
    {"Cure Blind",          "status_cure", 1, common,   0, "cures blind",           80, ""},
    {"Antidote",            "status_cure", 1, common,   0, "cures poison",          80, ""},
    {"Skill Respec Tome",   "skill_respec", 1, rare,    0, "",                     2500, "consumable respec"},
    {"SkillRespec",         "skill_respec", 1, rare,    0, "",                     2500, "consumable respec",
                                                                                        "", "Skill Respec Tome"},
    {"skill_respec",        "skill_respec", 1, rare,    0, "",                     2500, "consumable respec",
                                                                                        "", "Skill Respec Tome"},
    {"Blueberries",         "mana",       1, common,   10, "",                       8, ""},
    {"Strawberries",        "healing",    1, common,   15, "",                       8, ""},
    {"Blueberry",           "mana",       1, common,   10, "",                       8, ""},
    {"Strawberry",          "healing",    1, common,   15, "",                       8, ""},

    // materials
    {"Copper Ore",          "material",   1, common,    0, "",                       8, ""},
    {"Iron Ore",            "material",   1, common,    0, "",                       8, ""},
    {"Wild Herb",           "material",   1, common,    0, "",                       8, ""},
    {"Oak Log",             "material",   1, common,    0, "",                       8, ""},
    {"Pine Log",            "material",   1, common,    0, "",                       8, ""},
    {"Raw Fish",            "material",   1, common,    0, "",                       8, ""},
    {"Cooked Fish",         "consumable", 1, common,   35, "",                      40, "consumable food"},
    {"Fruit Skewer",        "consumable", 1, common,   25, "",                      35, "consumable food"},
    {"Hearty Stew",         "consumable", 1, uncommon, 60, "",                      90, "consumable food"},
    {"Silver Ore",          "material",   1, uncommon,  0, "",                      20, ""},
    {"Gold Ore",            "material",   1, rare,      0, "",                      32, ""},
    {"Copper Ingot",        "material",   1, common,    0, "",                      32, ""},
    {"Iron Ingot",          "material",   1, uncommon,  0, "",                      20, ""},
    {"Silver Ingot",        "material",   1, rare,      0, "",                      32, ""},
    {"Gold Ingot",          "material",   1, rare,      0, "",                      40, ""},
    {"Steel Ingot",         "material",   1, uncommon,  0, "",                      40, ""},
    {"Bronze Ingot",        "material",   1, common,    0, "",                      32, ""},
    {"Tin Ore",             "material",   1, common,    0, "",                       8, ""},
    {"Coal",                "material",   1, common,    0, "",                       8, ""},
    {"Charcoal",            "material",   1, common,    0, "",                       8, ""},
    {"Leather",             "material",   1, common,    0, "",                       8, ""},
    {"Fur",                 "material",   1, common,    0, "",                      14, ""},
    {"Bunny Fur",           "material",   1, common,    0, "",                      18, "bunny rabbid"},
    {"Lucky Rabbits Foot",  "material",   1, rare,      0, "",                      40, "bunny rabbid"},
    {"Rabbit Ears",         "material",   1, uncommon,  0, "",                      24, "bunny rabbid"},
    {"Rabbit Eye",          "material",   1, uncommon,  0, "",                      24, "bunny rabbid"},
    {"Tanned Leather",      "material",   1, uncommon,  0, "",                      26, "bunny rabbid"},
    {"Slipper Lining",      "material",   1, uncommon,  0, "",                      30, "bunny rabbid"},
    {"Thick Hide",          "material",   1, uncommon,  0, "",                      28, ""},
    {"Sinew",               "material",   1, common,    0, "",                       8, ""},
    {"Leather Strap",       "material",   1, common,    0, "",                      10, ""},
    {"Twine",               "material",   1, common,    0, "",                       8, ""},
    {"Wax",                 "material",   1, common,    0, "",                      10, ""},
    {"Copper Plate",        "material",   1, common,    0, "",                      32, ""},
    {"Copper Rivet",        "material",   1, common,    0, "",                      32, ""},
    {"Iron Plate",          "material",   1, uncommon,  0, "",                      36, ""},
    {"Iron Rivet",          "material",   1, uncommon,  0, "",                      28, ""},
    {"Silver Plate",        "material",   1, rare,      0, "",                      64, ""},
    {"Silver Rivet",        "material",   1, rare,      0, "",                      32, ""},
    {"Gold Plate",          "material",   1, rare,      0, "",                      82, ""},
    {"Gold Rivet",          "material",   1, rare,      0, "",                      42, ""},
    {"Hardwood Plank",      "material",   1, uncommon,  0, "",                      24, ""},
    {"Resin",               "material",   1, common,    0, "",                      16, ""},
    {"Sap",                 "material",   1, common,    0, "",                       8, ""},
    {"Thread",              "material",   1, common,    0, "",                       8, ""},
    {"Linen Cloth",         "material",   1, common,    0, "",                       8, ""},
    {"Fine Cloth",          "material",   1, uncommon,  0, "",                      26, ""},
    {"Cloth Padding",       "material",   1, uncommon,  0, "",                      46, ""},
    {"Silk Scrap",          "material",   1, rare,      0, "",                      58, ""},
    {"Bone Shard",          "material",   1, common,    0, "",                      14, ""},
    {"Beast Claw",          "material",   1, uncommon,  0, "",                      22, ""},
    {"Scale",               "material",   1, uncommon,  0, "",                      20, ""},
    {"Horn Fragment",       "material",   1, uncommon,  0, "",                      26, ""},
    {"Shiny Pebble",        "material",   1, common,    0, "",                       8, ""},
    {"Polished Gem",        "material",   1, rare,      0, "",                      48, ""},
    {"Enchanted Dust",      "material",   1, rare,      0, "",                      32, ""},
    {"Simple Trinket",      "material",   1, uncommon,  0, "",                      30, ""},
    {"Leather Lining",      "material",   1, uncommon,  0, "",                      44, ""},
    {"Wood Binding",        "material",   1, common,    0, "",                      10, ""},
    {"Herb Bundle",         "material",   1, common,    0, "",                      32, ""},

    // tools of the professions, which find them by their tags
    {"Beginner Pickaxe",    "material",   1, common,    0, "",                      60, "tool mining pickaxe"},
    {"Sturdy Axe",          "material",   1, common,    0, "",                      60, "tool woodcutting axe"},
    {"Fishing Rod",         "material",   1, common,    0, "",                      50, "tool fishing rod"},
    {"Cooking Pot",         "material",   1, common,    0, "",                      45, "tool cooking cookpot"},
    {"Smithing Hammer",     "material",   1, common,    0, "",                      70, "tool smithing hammer"},
    {"Crafting Kit",        "material",   1, common,    0, "",                      65, "tool crafting kit"},

    // what a new character begins with
    {"Broken Sword",        "weapon",     1, common,    1, "STR 2, SPD 0, LCK 0, INT 0, DEF 0, MDEF 0",
                                                                                   120, "warrior weapon sword"},
    {"Gnarled Staff",       "weapon",     1, common,    1, "INT 2, SPD 0, LCK 0, STR 0, DEF 0, MDEF 0",
                                                                                   120, "mage weapon staff"},
    {"Rusty Dagger",        "weapon",     1, common,    1, "SPD 1, LCK 1, STR 1, INT 0, DEF 0, MDEF 0",
                                                                                   110, "thief weapon dagger"},
    {"Worn Spear",          "weapon",     1, common,    1, "STR 2, SPD 0, LCK 0, INT 0, DEF 0, MDEF 0",
                                                                                   120, "lancer weapon spear"},
    {"Short Bow",           "weapon",     1, common,    1, "SPD 2, LCK 1, STR 0, INT 0, DEF 0, MDEF 0",
                                                                                   120, "bowman archer weapon bow"},
    {"Old Jacket",          "armor",      1, common,    0, "DEF 2, MDEF 0, STR 0, INT 0, SPD -1, LCK 0", 110, ""},
    {"Tattered Robes",      "armor",      1, common,    0, "MDEF 2, DEF 0, INT 1, STR 0, SPD 0, LCK 0", 110, ""},
    {"Ripped Shirt",        "armor",      1, common,    0, "DEF 1, MDEF 0, STR 0, INT 0, SPD 0, LCK 0",  90, ""},

    // warriors
    {"Iron Helm",           "helmet",     3, common,    1, "DEF 2",                140, "warrior"},
    {"Steel Helm",          "helmet",     6, uncommon,  2, "DEF 3, STR 1",         220, "warrior"},
    {"Knight Helm",         "helmet",     9, rare,      3, "DEF 4, STR 2",         360, "warrior"},
    {"Chainmail Vest",      "chest",      6, uncommon,  3, "DEF 4, STR 1",         300, "warrior"},
    {"Steel Cuirass",       "chest",      9, rare,      4, "DEF 5, STR 2",         440, "warrior"},
    {"Iron Greaves",        "legs",       3, common,    1, "DEF 2",                150, "warrior"},
    {"Plated Greaves",      "legs",       6, uncommon,  2, "DEF 3, STR 1",         250, "warrior"},
    {"Marching Boots",      "boots",      3, common,    1, "DEF 1, SPD 1",         140, "warrior"},
    {"Reinforced Boots",    "boots",      6, uncommon,  2, "DEF 2, SPD 1",         250, "warrior"},
    {"Iron Gauntlets",      "gloves",     3, common,    1, "DEF 1, STR 1",         140, "warrior"},
    {"Steel Gauntlets",     "gloves",     6, uncommon,  2, "DEF 2, STR 1",         220, "warrior"},
    {"Iron Longsword",      "weapon",     6, uncommon,  5, "STR 2",                320, "warrior weapon sword"},
    {"Steel Broadsword",    "weapon",     9, rare,      7, "STR 3",                460, "warrior weapon sword"},
    {"Plain Buckler",       "offhand",    3, common,    0, "DEF 2",                150, "warrior offhand shield"},
    {"Tower Shield",        "offhand",    9, rare,      0, "DEF 4, MDEF 1",        420, "warrior offhand shield"},
    {"Soldier's Band",      "accessory",  5, uncommon,  0, "DEF 1, STR 1",         200, "warrior accessory"},
    {"Valor Emblem",        "accessory",  9, rare,      0, "DEF 1, STR 2",         280, "warrior accessory"},
    {"Guard's Lantern",     "lantern",    3, common,    0, "LCK 1",                140, "lantern light"},

    // mages
    {"Novice Circlet",      "helmet",     3, common,    0, "INT 1, MDEF 1",        140, "mage"},
    {"Adept Hat",           "helmet",     6, uncommon,  1, "INT 2, MDEF 1",        220, "mage"},
    {"Sage Circlet",        "helmet",     9, rare,      2, "INT 3, MDEF 2",        350, "mage"},
    {"Apprentice Robe",     "chest",      6, uncommon,  2, "INT 2, MDEF 2",        310, "mage"},
    {"Sage Robe",           "chest",      9, rare,      3, "INT 3, MDEF 2, MP 4",  460, "mage"},
    {"Linen Pants",         "legs",       3, common,    0, "INT 1, MDEF 1",        140, "mage"},
    {"Scholar Leggings",    "legs",       6, uncommon,  1, "INT 2, MDEF 1",        280, "mage"},
    {"Soft Slippers",       "boots",      3, common,    0, "SPD 1",                120, "mage"},
    {"Bunny Slippers",      "boots",      1, rare,      0, "",                     250,
                                                                                "afterimage bunny bunny_slippers"},
    {"Spellstep Shoes",     "boots",      6, uncommon,  1, "SPD 1, INT 1",         210, "mage"},
    {"Focus Wraps",         "gloves",     3, common,    0, "INT 1",                120, "mage"},
    {"Channeler's Gloves",  "gloves",     6, uncommon,  1, "INT 2",                210, "mage"},
    {"Oak Wand",            "weapon",     6, uncommon,  4, "INT 3",                310, "mage weapon staff"},
    {"Rune Staff",          "weapon",     9, rare,      6, "INT 4, MP 4",          450, "mage weapon staff"},
    {"Simple Tome",         "offhand",    3, common,    0, "INT 1, MP 4",          150, "mage offhand grimoire"},
    {"Scholar Grimoire",    "offhand",    8, rare,      0, "INT 2, MDEF 1, MP 4",  320, "mage offhand grimoire"},
    {"Mana Ring",           "accessory",  5, uncommon,  0, "INT 1, MP 4",          200, "mage accessory"},
    {"Focus Pendant",       "accessory",  9, rare,      0, "INT 2, MP 4",          280, "mage accessory"},
    {"Arcane Lantern",      "lantern",    3, common,    0, "INT 1",                180, "lantern light mage"},

    // clerics
    {"Acolyte Cap",         "helmet",     3, common,    0, "MDEF 2",               140, "cleric"},
    {"Priest Hood",         "helmet",     6, uncommon,  1, "MDEF 2, INT 1",        220, "cleric"},
    {"Oracle Veil",         "helmet",     9, rare,      2, "MDEF 3, INT 2",        350, "cleric"},
    {"Acolyte Vest",        "chest",      6, uncommon,  2, "MDEF 3, INT 1",        310, "cleric"},
    {"Priest Tunic",        "chest",      9, rare,      3, "MDEF 4, INT 2",        460, "cleric"},
    {"Linen Skirt",         "legs",       3, common,    0, "MDEF 2",               140, "cleric"},
    {"Devout Leggings",     "legs",       6, uncommon,  1, "MDEF 2, INT 1",        280, "cleric"},
    {"Pilgrim Sandals",     "boots",      3, common,    0, "SPD 1",                120, "cleric"},
    {"Devout Boots",        "boots",      6, uncommon,  1, "SPD 1, MDEF 1",        210, "cleric"},
    {"Prayer Wraps",        "gloves",     3, common,    0, "MDEF 1",               120, "cleric"},
    {"Devout Gloves",       "gloves",     6, uncommon,  1, "MDEF 1, INT 1",        210, "cleric"},
    {"Wooden Mace",         "weapon",     6, uncommon,  4, "INT 1, STR 1, MDEF 1", 310, "cleric weapon mace"},
    {"Blessing Mace",       "weapon",     9, rare,      6, "INT 2, STR 1, MDEF 1", 440, "cleric weapon mace"},
    {"Chapel Shield",       "offhand",    6, uncommon,  0, "DEF 2, MDEF 1",        260, "cleric offhand shield"},
    {"Scripture Tome",      "offhand",    8, rare,      0, "MDEF 2, INT 2",        320, "cleric offhand grimoire"},
    {"Faith Charm",         "accessory",  5, uncommon,  0, "MDEF 1, INT 1",        200, "cleric accessory"},
    {"Blessing Rosary",     "accessory",  9, rare,      0, "MDEF 2, INT 1",        280, "cleric accessory"},
    {"Chapel Lantern",      "lantern",    3, common,    0, "LCK 1",                150, "lantern light cleric"},

    // thieves
    {"Cutpurse Hood",       "helmet",     6, uncommon,  1, "SPD 1, LCK 1",         210, "thief"},
    {"Nightshade Hood",     "helmet",     9, rare,      2, "SPD 2, LCK 2",         340, "thief"},
    {"Leather Vest",        "chest",      6, uncommon,  2, "DEF 1, SPD 1, LCK 1",  280, "thief"},
    {"Rogue Jacket",        "chest",      9, rare,      3, "SPD 3, LCK 2",         420, "thief"},
    {"Leather Pants",       "legs",       3, common,    0, "SPD 1",                130, "thief"},
    {"Shadow Leggings",     "legs",       6, uncommon,  1, "SPD 1, LCK 1",         260, "thief"},
    {"Runner Boots",        "boots",      3, common,    0, "SPD 1",                130, "thief"},
    {"Silent Boots",        "boots",      6, uncommon,  1, "SPD 2",                210, "thief"},
    {"Quickfinger Gloves",  "gloves",     3, common,    0, "LCK 1",                120, "thief"},
    {"Silent Grips",        "gloves",     6, uncommon,  1, "SPD 1, LCK 1",         210, "thief"},
    {"Sharp Dagger",        "weapon",     6, uncommon,  4, "SPD 2, LCK 1",         300, "thief weapon dagger"},
    {"Fine Dagger",         "weapon",     9, rare,      6, "SPD 2, LCK 2",         430, "thief weapon dagger"},
    {"Throwing Knife",      "offhand",    3, common,    0, "SPD 1",                130, "thief offhand dagger"},
    {"Trick Dagger",        "offhand",    8, rare,      0, "SPD 2, LCK 1",         300, "thief offhand dagger"},
    {"Lucky Band",          "accessory",  5, uncommon,  0, "LCK 2",                180, "thief accessory"},
    {"Shadow Pendant",      "accessory",  9, rare,      0, "SPD 2, LCK 1",         260, "thief accessory"},
    {"Dim Lantern",         "lantern",    3, common,    0, "LCK 1",                130, "lantern light thief"},

    // warriors from level 9 on
    {"Vanguard Helm",       "helmet",    10, rare,      3, "DEF 3, STR 1",         450, "warrior", "Vanguard"},
    {"Vanguard Cuirass",    "chest",     10, rare,      4, "DEF 4, STR 2",         520, "warrior", "Vanguard"},
    {"Vanguard Gauntlets",  "gloves",    10, rare,      2, "DEF 2, STR 2",         380, "warrior", "Vanguard"},
    {"Vanguard Sabatons",   "boots",     10, rare,      2, "DEF 3, SPD 1",         360, "warrior", "Vanguard"},
    {"Sunsteel Greatsword", "weapon",    12, epic,     12, "STR 5, DEF 1",         900, "warrior weapon sword"},
    {"Aegis Bulwark",       "offhand",   10, epic,      0, "DEF 6, MDEF 2",        720, "warrior offhand shield"},
    {"Warrior's Signet",    "accessory",  9, rare,      0, "DEF 2, STR 2",         340, "warrior accessory"},
    {"Ember Lantern",       "lantern",    5, uncommon,  0, "LCK 1",                260, "lantern light"},
    {"Vanguard Greaves",    "legs",      10, rare,      3, "DEF 4, STR 2",         420, "warrior"},

    // mages from level 7 on
    {"Arcanist Hat",        "helmet",    10, rare,      2, "INT 3, MDEF 1",        430, "mage", "Arcanist"},
    {"Arcanist Robes",      "chest",     10, rare,      3, "INT 3, MDEF 2",        500, "mage",
                                                                                        "Arcanist", "Arcanist Robe"},
    {"Arcanist Mitts",      "gloves",    10, rare,      1, "INT 2, SPD 1",         360, "mage", "Arcanist"},
    {"Arcanist Sandals",    "boots",     10, rare,      1, "SPD 1, INT 1",         330, "mage", "Arcanist"},
    {"Crystal Staff",       "weapon",    12, epic,     11, "INT 6, MP 10",         880, "mage weapon staff"},
    {"Spellbook of Echoes", "offhand",   11, epic,      0, "INT 3, MDEF 2",        640, "mage offhand grimoire"},
    {"Arcane Ring",         "accessory",  9, rare,      0, "INT 3, MP 4",          340, "mage accessory"},
    {"Will-o-Wisp Lamp",    "lantern",    7, uncommon,  0, "INT 1, LCK 1",         280, "lantern light mage"},
    {"Arcanist Legwraps",   "legs",      10, rare,      2, "INT 3, MDEF 2",        440, "mage"},

    // clerics from level 7 on
    {"Sanctified Visor",    "helmet",    10, rare,      2, "MDEF 3, INT 1",        430, "cleric", "Sanctified"},
    {"Sanctified Vestments", "chest",    10, rare,      3, "MDEF 3, INT 2",        520, "cleric", "Sanctified"},
    {"Sanctified Wraps",    "gloves",    10, rare,      1, "INT 2, MDEF 1",        360, "cleric", "Sanctified"},
    {"Sanctified Sandals",  "boots",     10, rare,      1, "SPD 1, INT 1",         330, "cleric", "Sanctified"},
    {"Consecrated Mace",    "weapon",    12, epic,     10, "INT 2, STR 2, MDEF 2", 820, "cleric weapon mace"},
    {"Blessed Shield",      "offhand",   11, epic,      0, "DEF 4, MDEF 4",        700, "cleric offhand shield"},
    {"Rosary of Dawn",      "accessory",  9, rare,      0, "MDEF 2, INT 2",        340, "cleric accessory"},
    {"Pilgrim's Lantern",   "lantern",    7, uncommon,  0, "LCK 2",                270, "lantern light cleric"},
    {"Sanctified Leggings", "legs",      10, rare,      2, "MDEF 3, INT 2",        440, "cleric"},

    // thieves from level 6 on
    {"Shadowstalker Hood",  "helmet",    10, rare,      2, "SPD 2, LCK 1",         420, "thief", "Shadowstalker"},
    {"Shadowstalker Jerkin", "chest",    10, rare,      3, "SPD 2, LCK 1",         500, "thief", "Shadowstalker"},
    {"Shadowstalker Grips", "gloves",    10, rare,      1, "SPD 2",                340, "thief", "Shadowstalker"},
    {"Shadowstalker Treads", "boots",    10, rare,      1, "SPD 1, LCK 1",         320, "thief", "Shadowstalker"},
    {"Twin Fang Daggers",   "weapon",    12, epic,      9, "SPD 3, LCK 2",         780, "thief weapon dagger"},
    {"Parrying Knife",      "offhand",   10, rare,      0, "DEF 2, SPD 2, LCK 1",  440, "thief offhand dagger"},
    {"Lucky Charm",         "accessory",  9, rare,      0, "LCK 3, SPD 1",         340, "thief accessory"},
    {"Smoky Lantern",       "lantern",    6, uncommon,  0, "SPD 1, LCK 1",         250, "lantern light thief"},
    {"Shadowstalker Leggings", "legs",   10, rare,      2, "SPD 2, LCK 2",         390, "thief"},

    // archers
    {"Scout Hat",           "helmet",    10, rare,      2, "STR 2, LCK 1",         420, "archer", "Scout"},
    {"Scout Poncho",        "chest",     10, rare,      3, "STR 2, LCK 1",         500, "archer", "Scout"},
    {"Scout Gloves",        "gloves",    10, rare,      1, "STR 2",                340, "archer", "Scout"},
    {"Scout Quiver",        "offhand",   10, rare,      1, "STR 1, LCK 1",         320, "bowman archer", "Scout"},
    {"Scout Pants",         "legs",      12, epic,      9, "STR 3, LCK 2",         780, "archer"},
    {"Scout Boots",         "boots",     10, rare,      1, "SPD 2, DEF 1",         360, "archer"},
    {"Bow",                 "weapon",     3, common,    2, "STR 1, SPD 1, LCK 1",  180, "bowman archer weapon bow"},
    {"Rhand Archer Bow",    "weapon",     6, uncommon,  5, "STR 2, SPD 1, LCK 1",  360, "bowman archer weapon bow"},
    {"Quiver",              "offhand",    3, common,    0, "LCK 1",                130, "bowman archer offhand quiver"},
    {"Bow Quiver",          "offhand",    6, uncommon,  0, "STR 1, LCK 1",         260, "bowman archer offhand quiver"},
    {"HG Archer Hat",       "helmet",    10, rare,      2, "STR 2, LCK 2",         380, "archer"},
    {"Torso Archer Poncho", "chest",     10, rare,      3, "STR 2, LCK 2, SPD 1",  460, "archer"},
    {"Legwear Archer Pants", "legs",     10, rare,      2, "STR 2, LCK 2",         400, "archer"},
};

// What somebody gains who wears all pieces of a set.
struct Set {
    std::string_view name, bonus;
    int pieces;
};
constexpr Set SETS[] = {
    {"Vanguard",      "STR 5, DEF 8",  4},
    {"Arcanist",      "INT 6, MP 12",  4},
    {"Sanctified",    "MDEF 6, INT 4", 4},
    {"Shadowstalker", "SPD 5, LCK 5",  4},
    {"Scout",         "STR 5, LCK 5",  4},
};

// Other spellings under which shops and records name an item.
constexpr std::pair<std::string_view, std::string_view> ALIASES[] = {
    {"Scout boots",          "Scout Boots"},
    {"hg_archer_hat",        "HG Archer Hat"},
    {"legwear-archer-pants", "Legwear Archer Pants"},
    {"legwear_archer_pants", "Legwear Archer Pants"},
    {"rhand-archer-bow",     "Rhand Archer Bow"},
    {"rhand_archer_bow",     "Rhand Archer Bow"},
    {"torso_archer_poncho",  "Torso Archer Poncho"},
    {"bow_quiver",           "Bow Quiver"},
};
// clang-format on

constexpr auto SLOTS = std::to_array<std::string_view>(
    {"weapon", "offhand", "helmet", "chest", "legs", "boots", "gloves", "accessory", "lantern", "armor"});

std::vector<std::string> entries_of(std::string_view text, char separator) {
    return text.empty() ? std::vector<std::string>() : split(text, separator);
}

// "DEF 3, STR 1" as numbers; a word in place of the number, as in "cures blind", becomes a list.
json::object bonus_of(std::string_view text) {
    json::object bonus;
    for (const std::string& part : entries_of(text, ',')) {
        const std::string entry(trim(part));
        const auto blank = entry.find(' ');
        const std::string value = entry.substr(blank + 1);
        int number = 0;
        const bool is_number = std::from_chars(value.data(), value.data() + value.size(), number).ec == std::errc{};
        bonus[entry.substr(0, blank)] = is_number ? json::value(number) : json::value(json::array{value});
    }
    return bonus;
}

Item prototype(const Row& row) {
    const bool is_gear = std::find(SLOTS.begin(), SLOTS.end(), row.kind) != SLOTS.end();
    Item item;
    item.name = row.name.empty() ? row.key : row.name;
    item.type = is_gear ? "equipment" : row.kind;
    item.effect = row.effect;
    if (is_gear) item.slot = row.kind;
    item.bonus = bonus_of(row.bonus);
    item.price = row.price;
    item.rarity = row.rarity;
    item.level_req = row.level;
    item.tags = entries_of(row.tags, ' ');
    for (const Set& set : SETS) {
        if (row.set != set.name) continue;
        item.set_id = set.name;
        item.set_size = set.pieces;
        item.set_bonus = numbers_of(bonus_of(set.bonus));
        item.tags.push_back("set");
    }
    return item;
}

struct Catalogue {
    std::vector<Item> prototypes;
    std::vector<CatalogueEntry> entries;
    std::unordered_map<std::string_view, const Item*> by_key, by_name;
    std::unordered_map<std::string, const Item*> by_loose_name;

    Catalogue() {
        prototypes.reserve(std::size(ITEMS)); // the entries point into it
        for (const Row& row : ITEMS) add(row.key, &prototypes.emplace_back(prototype(row)));
        for (const auto& [alias, target] : ALIASES) add(alias, by_key.at(target));
        for (const Item& item : prototypes) {
            by_name.emplace(item.name, &item);
            by_loose_name.emplace(loose_item_name(item.name), &item);
        }
    }

    void add(std::string_view key, const Item* item) {
        entries.push_back({std::string(key), item});
        by_key.emplace(key, item);
        by_loose_name.emplace(loose_item_name(key), item);
    }
};

const Catalogue& catalogue() {
    static const Catalogue built;
    return built;
}

template <class Map, class Key>
const Item* look_up(const Map& map, const Key& key) {
    const auto entry = map.find(key);
    return entry == map.end() ? nullptr : entry->second;
}

} // namespace

std::string loose_item_name(std::string_view name) {
    std::string key = lower(trim(name));
    std::erase_if(key, [](char c) { return c == ' ' || c == '_'; });
    return key;
}

const std::vector<CatalogueEntry>& item_catalogue() { return catalogue().entries; }

const Item* catalogue_item(std::string_view key) { return look_up(catalogue().by_key, key); }

const Item* find_item(std::string_view name) {
    if (const Item* item = catalogue_item(name)) return item;
    if (const Item* item = look_up(catalogue().by_name, name)) return item;
    return look_up(catalogue().by_loose_name, loose_item_name(name));
}

std::optional<Item> read_item(const json::value& record) {
    const json::object* object = record.if_object();
    if (object) {
        try {
            return Item::from_dict(*object);
        } catch (const std::invalid_argument&) {
        }
    }
    const auto name = object ? text_or(*object, "name", "") : as_text(record).value_or("");
    const Item* prototype = name.empty() ? nullptr : find_item(name);
    return prototype ? std::optional(*prototype) : std::nullopt;
}

} // namespace qm
