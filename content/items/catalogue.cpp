// Every item: its shape, the colours that differ from the shape's own, and its sign.
#include <set>
#include <vector>

#include "colours.h"
#include "items.h"
#include "model/item_catalogue.h"
#include "shape.h"

namespace items {

namespace {

struct Item {
    std::string_view name;
    Look look;
};

const Item FOOD_AND_MEDICINE[] = {
    {"Potion", {"round flask"}},
    {"Elixir", {"tall bottle"}},
    {"Phoenix Down", {"feather"}},
    {"Cure Blind", {"eye bottle"}},
    {"Antidote", {"vial"}},
    {"Skill Respec Tome", {"turning book"}},
    {"Blueberries", {"bunch of berries"}},
    {"Strawberries", {"two berries"}},
    {"Blueberry", {"blueberry"}},
    {"Strawberry", {"strawberry"}},
    {"Cooked Fish", {"cooked fish"}},
    {"Fruit Skewer", {"skewer"}},
    {"Hearty Stew", {"stew"}},
};

const Item MATERIALS[] = {
    {"Copper Ore", {"ore", {COPPER, FOREST}}},
    {"Tin Ore", {"ore", {TIN, WOOD}}},
    {"Iron Ore", {"ore", {IRON, TAN}}},
    {"Silver Ore", {"ore", {WHITE, COAL}}},
    {"Gold Ore", {"ore", {GOLD}}},
    {"Coal", {"lumps"}},
    {"Charcoal", {"log", {SHADOW, EMBER}}},
    {"Copper Ingot", {"ingot", {COPPER}}},
    {"Bronze Ingot", {"two ingots", {BRONZE}}},
    {"Iron Ingot", {"ingot", {IRON}}},
    {"Steel Ingot", {"two ingots", {STEEL}}},
    {"Silver Ingot", {"ingot", {SILVER}}},
    {"Gold Ingot", {"ingot", {GOLD}}},
    {"Copper Plate", {"plate", {COPPER}}},
    {"Iron Plate", {"plate", {IRON}}},
    {"Silver Plate", {"plate", {SILVER}}},
    {"Gold Plate", {"plate", {GOLD}}},
    {"Copper Rivet", {"rivets", {COPPER}}},
    {"Iron Rivet", {"rivets", {IRON}}},
    {"Silver Rivet", {"rivets", {SILVER}}},
    {"Gold Rivet", {"rivets", {GOLD}}},
    {"Wild Herb", {"herb"}},
    {"Herb Bundle", {"herb bundle"}},
    {"Raw Fish", {"raw fish"}},
    {"Pine Log", {"leafy log", {BARK}}},
    {"Oak Log", {"log"}},
    {"Hardwood Plank", {"planks"}},
    {"Wood Binding", {"wood binding"}},
    {"Resin", {"drop", {AMBER}}},
    {"Sap", {"sap jar"}},
    {"Wax", {"candle stub"}},
    {"Leather", {"hide"}},
    {"Tanned Leather", {"leather sheet"}},
    {"Thick Hide", {"bear hide"}},
    {"Fur", {"shaggy fur"}},
    {"Bunny Fur", {"tuft of fur"}},
    {"Lucky Rabbits Foot", {"rabbit foot"}},
    {"Rabbit Ears", {"rabbit ears"}},
    {"Rabbit Eye", {"eye"}},
    {"Leather Strap", {"strap"}},
    {"Leather Lining", {"lining", {WOOD, GOLD, LINEN}}},
    {"Slipper Lining", {"lining"}},
    {"Cloth Padding", {"quilted pad"}},
    {"Linen Cloth", {"folded cloth", {LINEN}}},
    {"Fine Cloth", {"hemmed cloth"}},
    {"Silk Scrap", {"scrap of cloth"}},
    {"Twine", {"ball of twine"}},
    {"Thread", {"spool", {ROOF}}},
    {"Sinew", {"sinew"}},
    {"Bone Shard", {"bone"}},
    {"Beast Claw", {"claw"}},
    {"Horn Fragment", {"horn"}},
    {"Scale", {"scale"}},
    {"Shiny Pebble", {"pebble"}},
    {"Polished Gem", {"gem"}},
    {"Enchanted Dust", {"dust pouch"}},
    {"Simple Trinket", {"carved charm"}},
};

const Item TOOLS[] = {
    {"Beginner Pickaxe", {"pickaxe"}}, {"Sturdy Axe", {"axe"}},         {"Fishing Rod", {"fishing rod"}},
    {"Cooking Pot", {"cooking pot"}},  {"Smithing Hammer", {"hammer"}}, {"Crafting Kit", {"tool box"}},
};

const Item FOR_EVERYBODY[] = {
    {"Old Jacket", {"old jacket"}},         {"Ripped Shirt", {"ripped shirt"}}, {"Party Hat", {"party hat"}},
    {"Bunny Slippers", {"bunny slippers"}}, {"Guard's Lantern", {"lantern"}},   {"Ember Lantern", {"fire basket"}},
    {"Worn Spear", {"spear"}},
};

const Item WARRIOR[] = {
    {"Broken Sword", {"broken sword"}},
    {"Iron Longsword", {"longsword"}},
    {"Steel Broadsword", {"broadsword"}},
    {"Sunsteel Greatsword", {"greatsword", {}, "glint"}},
    {"Plain Buckler", {"buckler"}},
    {"Tower Shield", {"tower shield"}},
    {"Aegis Bulwark", {"winged shield", {}, "glint"}},
    {"Iron Helm", {"open helm"}},
    {"Steel Helm", {"bucket helm"}},
    {"Knight Helm", {"plumed helm"}},
    {"Vanguard Helm", {"winged helm", {}, "vanguard"}},
    {"Chainmail Vest", {"chainmail"}},
    {"Steel Cuirass", {"cuirass"}},
    {"Vanguard Cuirass", {"gilded cuirass", {}, "vanguard"}},
    {"Iron Gauntlets", {"gauntlet"}},
    {"Steel Gauntlets", {"plated gauntlet", {STEEL, WATER}}},
    {"Vanguard Gauntlets", {"plated gauntlet", {}, "vanguard"}},
    {"Iron Greaves", {"greaves"}},
    {"Plated Greaves", {"plated greaves"}},
    {"Vanguard Greaves", {"gilded greaves"}},
    {"Marching Boots", {"marching boots"}},
    {"Reinforced Boots", {"plated boots"}},
    {"Vanguard Sabatons", {"sabatons", {}, "vanguard"}},
    {"Soldier's Band", {"plain band"}},
    {"Valor Emblem", {"medal"}},
    {"Warrior's Signet", {"signet"}},
};

const Item MAGE[] = {
    {"Gnarled Staff", {"crooked staff"}},
    {"Oak Wand", {"wand"}},
    {"Rune Staff", {"moon staff"}},
    {"Crystal Staff", {"crystal staff", {}, "glint"}},
    {"Simple Tome", {"strapped book"}},
    {"Scholar Grimoire", {"gem book"}},
    {"Spellbook of Echoes", {"open book", {}, "glint"}},
    {"Novice Circlet", {"circlet"}},
    {"Adept Hat", {"floppy hat"}},
    {"Sage Circlet", {"tiara"}},
    {"Arcanist Hat", {"star hat", {}, "arcanist"}},
    {"Tattered Robes", {"tattered robe"}},
    {"Apprentice Robe", {"short robe"}},
    {"Sage Robe", {"sage robe"}},
    {"Arcanist Robe", {"star robe", {}, "arcanist"}},
    {"Focus Wraps", {"wrapped hand"}},
    {"Channeler's Gloves", {"long glove"}},
    {"Arcanist Mitts", {"mitten", {}, "arcanist"}},
    {"Linen Pants", {"wide pants"}},
    {"Scholar Leggings", {"striped leggings"}},
    {"Arcanist Legwraps", {"leg wraps"}},
    {"Soft Slippers", {"slippers"}},
    {"Spellstep Shoes", {"winged shoes"}},
    {"Arcanist Sandals", {"starry sandals", {}, "arcanist"}},
    {"Mana Ring", {"gem ring"}},
    {"Focus Pendant", {"pendant"}},
    {"Arcane Ring", {"star ring"}},
    {"Arcane Lantern", {"cone lantern"}},
    {"Will-o-Wisp Lamp", {"wisp jar"}},
};

const Item CLERIC[] = {
    {"Wooden Mace", {"banded club"}},
    {"Blessing Mace", {"blessed mace"}},
    {"Consecrated Mace", {"sun mace", {}, "glint"}},
    {"Chapel Shield", {"cross shield"}},
    {"Blessed Shield", {"sun shield", {}, "glint"}},
    {"Scripture Tome", {"cross book"}},
    {"Acolyte Cap", {"cross cap"}},
    {"Priest Hood", {"holy hood"}},
    {"Oracle Veil", {"veil"}},
    {"Sanctified Visor", {"halo helm", {}, "sanctified"}},
    {"Acolyte Vest", {"white vest"}},
    {"Priest Tunic", {"stole tunic"}},
    {"Sanctified Vestments", {"vestments", {}, "sanctified"}},
    {"Prayer Wraps", {"bandage"}},
    {"Devout Gloves", {"glove", {WHITE, GOLD}}},
    {"Sanctified Wraps", {"long glove", {WHITE}, "sanctified"}},
    {"Linen Skirt", {"skirt"}},
    {"Devout Leggings", {"holy leggings"}},
    {"Sanctified Leggings", {"gilded leggings"}},
    {"Pilgrim Sandals", {"sandals"}},
    {"Devout Boots", {"soft boots"}},
    {"Sanctified Sandals", {"tied sandals", {}, "sanctified"}},
    {"Faith Charm", {"holy charm"}},
    {"Blessing Rosary", {"rosary"}},
    {"Rosary of Dawn", {"sun rosary"}},
    {"Chapel Lantern", {"chapel lantern"}},
    {"Pilgrim's Lantern", {"lantern on a stick"}},
};

const Item THIEF[] = {
    {"Rusty Dagger", {"rusty dagger"}},
    {"Sharp Dagger", {"sharp dagger"}},
    {"Fine Dagger", {"curved dagger"}},
    {"Twin Fang Daggers", {"two fangs", {}, "glint"}},
    {"Throwing Knife", {"throwing knife"}},
    {"Trick Dagger", {"wavy dagger"}},
    {"Parrying Knife", {"forked dagger"}},
    {"Cutpurse Hood", {"hood"}},
    {"Nightshade Hood", {"flower hood"}},
    {"Shadowstalker Hood", {"masked hood", {}, "shadowstalker"}},
    {"Leather Vest", {"laced vest"}},
    {"Rogue Jacket", {"belted jacket"}},
    {"Shadowstalker Jerkin", {"dark jerkin", {}, "shadowstalker"}},
    {"Quickfinger Gloves", {"fingerless glove", {WOOD, BRONZE}}},
    {"Silent Grips", {"glove", {FOREST}}},
    {"Shadowstalker Grips", {"fingerless glove", {}, "shadowstalker"}},
    {"Leather Pants", {"laced pants"}},
    {"Shadow Leggings", {"patched leggings"}},
    {"Shadowstalker Leggings", {"dark leggings"}},
    {"Runner Boots", {"runner boots"}},
    {"Silent Boots", {"quiet boots"}},
    {"Shadowstalker Treads", {"strapped boots", {}, "shadowstalker"}},
    {"Lucky Band", {"clover ring"}},
    {"Shadow Pendant", {"dark pendant"}},
    {"Lucky Charm", {"clover"}},
    {"Dim Lantern", {"shuttered lantern"}},
    {"Smoky Lantern", {"smoking lamp"}},
};

const Item ARCHER[] = {
    {"Short Bow", {"short bow"}},
    {"Bow", {"bow and arrow"}},
    {"Rhand Archer Bow", {"winged bow"}},
    {"Quiver", {"quiver"}},
    {"Bow Quiver", {"quiver and bow"}},
    {"Scout Quiver", {"leaf quiver", {}, "scout"}},
    {"HG Archer Hat", {"plumed hat"}},
    {"Scout Hat", {"feathered cap", {}, "scout"}},
    {"Torso Archer Poncho", {"fringed poncho"}},
    {"Scout Poncho", {"poncho", {}, "scout"}},
    {"Scout Gloves", {"long glove", {LEAF}, "scout"}},
    {"Legwear Archer Pants", {"pouch pants"}},
    {"Scout Pants", {"trimmed pants", {}, "glint"}},
    {"Scout Boots", {"folded boots", {LEAF}}},
};

std::vector<std::span<const Item>> catalogue() {
    return {FOOD_AND_MEDICINE, MATERIALS, TOOLS, FOR_EVERYBODY, WARRIOR, MAGE, CLERIC, THIEF, ARCHER};
}

}  // namespace

std::optional<Look> look_in_catalogue(std::string_view name) {
    for (const std::span<const Item> items : catalogue())
        for (const Item& item : items)
            if (item.name == name) return item.look;
    return std::nullopt;
}

void write_all(const output::Place& data) {
    std::set<std::string_view> names;  // several keys may mean one item
    for (const qm::CatalogueEntry& entry : qm::item_catalogue())
        if (names.insert(entry.item->name).second) write(data, entry.item->name);
}

}  // namespace items
